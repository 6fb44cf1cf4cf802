/*
 * Shows the icon that the form holds and lets the user replace or drop it. Both change the form
 * alone; the account gets the icon with the next save or finished sign-in.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { MailAccountTile } from '../icons/MailAccountIconView.tsx'
import type { AccountForm } from './AccountForm.ts'
import styles from './IconEditor.module.css'

interface Props {
  form: AccountForm
  /** No other device hears of the account. */
  isLocal: boolean
}

/** The picture of an account. */
export function IconEditor({ form, isLocal }: Props) {
  const tr = useTr()
  const { email, icon, isBusy, isPicking, isWaiting, providerHint } = useStore(form)
  // Only an uploaded picture can be removed; dropIcon then puts the default for the provider in
  // its place.
  const isOwn = icon?.kind === 'custom'
  // Picking counts here, unlike for the sheet's text fields, so a second picker can't be started
  // over the first.
  const isTaken = isBusy || isPicking || isWaiting
  return (
    <div className={styles.editor}>
      <MailAccountTile icon={icon} providerHint={providerHint} email={email} />
      <span className={styles.name}>
        {tr('账号图标')}
        <small>{tr(isLocal ? '96 × 96 PNG，仅保存在本机' : '96 × 96 PNG，随账号同步')}</small>
      </span>
      <span className={styles.actions}>
        <Button size="small" disabled={isTaken} onClick={() => void form.chooseIcon()}>
          {tr(isPicking ? '正在处理…' : isOwn ? '更换图标' : '上传图标')}
        </Button>
        {isOwn && (
          <Button size="small" disabled={isTaken} onClick={form.dropIcon}>
            {tr('移除自定义图标')}
          </Button>
        )}
      </span>
    </div>
  )
}
