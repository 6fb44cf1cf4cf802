import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { Form } from '../login/Form.tsx'
import { FormError } from '../login/FormError.tsx'
import { PasswordField } from '../login/password/PasswordField.tsx'
import styles from '../login/signInForms.module.css'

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
    if (busy || !password) return
    setBusy(true)
    setError('')
    const reply = await accountRequest(ctl, 'POST', '/account/phone/unbind', { password }, { hints: true })
    setBusy(false)
    if (reply.ok) onDone()
    else setError(reply.error)
  }
  return (
    <Sheet title={tr('解绑手机号')} close={close} mayClose={() => !busy}>
      <Form label={tr('解绑手机号')} focus="first" onSubmit={() => void submit()}>
        <p className={styles.lead}>{tr('解绑后不能再用这个手机号登录或找回密码。')}</p>
        <PasswordField
          label={tr('当前登录密码')}
          autoComplete="current-password"
          enterKeyHint="done"
          value={password}
          onChange={setPassword}
        />
        <FormError text={error} />
        <div className={styles.pair}>
          <Button size="tall" disabled={busy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button type="submit" kind="danger" size="tall" busy={busy} disabled={!password}>
            {tr(busy ? '处理中…' : '解绑')}
          </Button>
        </div>
      </Form>
    </Sheet>
  )
}
