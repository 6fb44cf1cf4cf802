/*
 * Asks for the current password and has the relay take the phone number off the account. A failed
 * request is not believed at once: the account's sign-in methods are fetched again, and a number
 * that is gone counts as success. Success is reported through `onDone`, and closing is left to
 * whoever passed it.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { PasswordField } from '../login/password/PasswordField.tsx'
import styles from '../login/signInForms.module.css'
import { SheetForm } from '../SheetForm.tsx'
import { isWayGone } from './ProviderLinks.ts'

interface Props {
  ctl: MultiNodeController
  onDone: () => void
  close: Close
}

/** Takes the phone number off the account. */
export function PhoneUnbindForm({ ctl, onDone, close }: Props) {
  const tr = useTr()
  const [password, setPassword] = useState('')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  const submit = async () => {
    setBusy(true)
    setError('')
    const reply = await accountRequest(ctl, 'POST', '/account/phone/unbind', { password }, { hints: true })
    // The second question is asked only after a failure, and `busy` lasts until it is answered.
    // `isWayGone` wants `phoneBound` to be exactly false, so unknown methods leave the error
    // standing.
    const isDone = reply.ok || (await isWayGone(ctl, 'phoneBound'))
    setBusy(false)
    if (isDone) onDone()
    else setError(reply.error)
  }
  return (
    <SheetForm
      title={tr('解绑手机号')}
      action={tr(busy ? '处理中…' : '解绑')}
      danger
      error={error}
      busy={busy}
      disabled={!password}
      onSubmit={() => void submit()}
      close={close}
    >
      <p className={styles.lead}>{tr('解绑后不能再用这个手机号登录或找回密码。')}</p>
      <PasswordField
        label={tr('当前登录密码')}
        autoComplete="current-password"
        enterKeyHint="done"
        value={password}
        onChange={setPassword}
      />
    </SheetForm>
  )
}
