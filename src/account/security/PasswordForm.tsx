import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { Form } from '../login/Form.tsx'
import { FormError } from '../login/FormError.tsx'
import { PasswordField } from '../login/password/PasswordField.tsx'
import styles from '../login/signInForms.module.css'
import { type NewCredentials, PasswordChange } from './PasswordChange.ts'

interface Props {
  ctl: MultiNodeController
  /** The account has a password already. */
  requireCurrent: boolean
  onDone: (credentials: NewCredentials) => Promise<void>
  close: Close
}

export function PasswordForm({ ctl, requireCurrent, onDone, close }: Props) {
  const tr = useTr()
  const [form] = useState(() => new PasswordChange({ ctl, requireCurrent, onDone }))
  const { current, password, repetition, busy, error } = useStore(form)
  return (
    <Sheet title={tr(requireCurrent ? '修改登录密码' : '设置登录密码')} close={close} mayClose={() => !busy}>
      <Form label={tr('登录密码')} focus="first" onSubmit={() => void form.submit()}>
        {requireCurrent && (
          <PasswordField
            label={tr('当前密码')}
            autoComplete="current-password"
            enterKeyHint="next"
            readOnly={busy}
            value={current}
            onChange={(typed) => form.type({ current: typed })}
          />
        )}
        <PasswordField
          label={tr('新密码')}
          placeholder={tr('至少 8 位')}
          autoComplete="new-password"
          enterKeyHint="next"
          readOnly={busy}
          value={password}
          onChange={(typed) => form.type({ password: typed })}
        />
        <PasswordField
          label={tr('再输一次新密码')}
          autoComplete="new-password"
          enterKeyHint="done"
          readOnly={busy}
          value={repetition}
          onChange={(typed) => form.type({ repetition: typed })}
        />
        <p className={styles.lead}>{tr('已登录的设备将保持登录。')}</p>
        <FormError text={error} />
        <div className={styles.pair}>
          <Button size="tall" disabled={busy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button type="submit" kind="primary" size="tall" busy={busy}>
            {tr(busy ? '处理中…' : '确认')}
          </Button>
        </div>
      </Form>
    </Sheet>
  )
}
