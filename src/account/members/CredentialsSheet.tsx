import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './CredentialsSheet.module.css'
import type { Credentials } from './sheetKinds.ts'

interface Props {
  title: string
  credentials: Credentials
  onCopy: (text: string) => void
  close: Close
}

/** The only place where a member's new password is seen. */
export function CredentialsSheet({ title, credentials, onCopy, close }: Props) {
  const tr = useTr()
  const { username, password } = credentials
  return (
    <Sheet
      unasked
      title={`✓ ${title}`}
      close={close}
      actions={
        <>
          <Button size="tall" onClick={close}>
            {tr('关闭')}
          </Button>
          <Button size="tall" kind="primary" onClick={() => onCopy(`${username}\n${password}`)}>
            {tr('复制凭据')}
          </Button>
        </>
      }
    >
      <dl className={styles.secret}>
        <div>
          <dt>{tr('登录名')}</dt>
          <dd>{username}</dd>
        </div>
        <div>
          <dt>{tr('密码')}</dt>
          <dd>{password}</dd>
        </div>
      </dl>
      <Notice tone="warning">{tr('密码只显示这一次,关掉就看不到了;忘了可以重置。')}</Notice>
    </Sheet>
  )
}
