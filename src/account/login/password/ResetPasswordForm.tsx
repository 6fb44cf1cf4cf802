/*
 * Shows the form that sets a new password after the phone proof and signs in with it. The
 * password, the remember choice and the error live in the SignIn, which typing and submitting
 * call; the way back shows its main view. The name is read-only, but its field still lets a
 * password manager file the new password under the right account.
 */
import { useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Form } from '../Form.tsx'
import { FormError } from '../FormError.tsx'
import type { SignIn } from '../SignIn.ts'
import styles from '../signInForms.module.css'
import { AccountField } from './AccountField.tsx'
import { PasswordField } from './PasswordField.tsx'
import { RememberBox } from './RememberBox.tsx'

/** A new password, once the account's phone number is proven. */
export function ResetPasswordForm({ signIn, username }: { signIn: SignIn; username: string }) {
  const tr = useTr()
  const state = useSyncExternalStore(signIn.subscribe, signIn.snapshot)
  // newPassword is kept apart from the draft of the login form and is typed only once, so there is
  // no confirmation to compare. While it is empty, the button stays disabled.
  const { newPassword, remember, busy, error } = state
  return (
    <Form label={tr('设置新密码')} focus="empty" onSubmit={() => void signIn.setNewPassword()}>
      <h2 className={styles.title}>{tr('设置新密码')}</h2>
      <p className={styles.lead}>{tr('已用手机号验证。设置新密码后，其他设备需要用新密码重新登录一次。')}</p>
      <AccountField value={username} onChange={() => {}} readOnly />
      <PasswordField
        label={tr('新密码') + tr('（至少 8 位）')}
        name="new-password"
        autoComplete="new-password"
        enterKeyHint="go"
        value={newPassword}
        onChange={signIn.editNewPassword}
      />
      <RememberBox value={remember} onChange={signIn.setRemember} />
      <div className={styles.actions}>
        <FormError text={error} />
        <Button type="submit" kind="primary" size="tall" wide busy={busy} disabled={!newPassword}>
          {tr('设置并登录')}
        </Button>
      </div>
      <Button kind="text" wide onClick={() => signIn.show({ kind: 'main' })}>
        {tr('返回登录')}
      </Button>
    </Form>
  )
}
