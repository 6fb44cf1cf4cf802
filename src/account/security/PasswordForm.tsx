/*
 * Shows the sheet for changing the password or setting a first one. PasswordChange holds the typed
 * text, checks it and talks to the relay; the component only draws its state and passes on what is
 * typed. The caller's onDone carries on with the accepted credentials, and its failure comes back
 * as the error shown here.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { PasswordField } from '../login/password/PasswordField.tsx'
import styles from '../login/signInForms.module.css'
import { SheetForm } from '../SheetForm.tsx'
import { type NewCredentials, PasswordChange } from './PasswordChange.ts'

interface Props {
  ctl: MultiNodeController
  /** The account has a password already. */
  requireCurrent: boolean
  onDone: (credentials: NewCredentials) => Promise<void>
  close: Close
}

/**
 * Without requireCurrent the field for the current password is left out and the title speaks of
 * setting a password instead of changing it.
 */
export function PasswordForm({ ctl, requireCurrent, onDone, close }: Props) {
  const tr = useTr()
  // Made once per opening of the sheet, so the form keeps the ctl, requireCurrent and onDone of
  // the first render; an onDone passed later isn't picked up.
  const [form] = useState(() => new PasswordChange({ ctl, requireCurrent, onDone }))
  const { current, password, repetition, busy, error } = useStore(form)
  return (
    <SheetForm
      title={tr(requireCurrent ? '修改登录密码' : '设置登录密码')}
      action={tr(busy ? '处理中…' : '确认')}
      error={error}
      busy={busy}
      onSubmit={() => void form.submit()}
      close={close}
    >
      {requireCurrent && (
        <PasswordField
          label={tr('当前密码')}
          autoComplete="current-password"
          enterKeyHint="next"
          value={current}
          onChange={(typed) => form.type({ current: typed })}
        />
      )}
      <PasswordField
        label={tr('新密码')}
        placeholder={tr('至少 8 位')}
        autoComplete="new-password"
        enterKeyHint="next"
        value={password}
        onChange={(typed) => form.type({ password: typed })}
      />
      <PasswordField
        label={tr('再输一次新密码')}
        autoComplete="new-password"
        enterKeyHint="done"
        value={repetition}
        onChange={(typed) => form.type({ repetition: typed })}
      />
      <p className={styles.lead}>{tr('其他设备需要用新密码重新登录。')}</p>
    </SheetForm>
  )
}
