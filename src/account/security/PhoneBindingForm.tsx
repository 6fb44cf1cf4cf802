/*
 * Shows the form that binds or replaces a phone number, bare or inside a sheet, and creates the
 * state behind it. `usePhoneBinding` builds that state once and leaves it with the calling
 * component, so the form can unmount and come back without losing the number or a code under way.
 * The components only subscribe: to `form` for the password and to `form.code` for the step and
 * errors.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { openLegalPage } from '../legalPages.ts'
import { ConsentAgreement } from '../login/ConsentAgreement.ts'
import { ConsentLine } from '../login/ConsentLine.tsx'
import { Form } from '../login/Form.tsx'
import { FormError } from '../login/FormError.tsx'
import { PasswordField } from '../login/password/PasswordField.tsx'
import styles from '../login/signInForms.module.css'
import { KeptCode } from '../phone/KeptCode.ts'
import { PhoneCodeFields } from '../phone/PhoneCodeFields.tsx'
import { PhoneBinding, type PhoneBindingResult } from './PhoneBinding.ts'

/** What is typed into the form, and the code that is on its way, live as long as whoever holds this. */
export function usePhoneBinding(
  ctl: MultiNodeController,
  purpose: 'bind' | 'change',
  onDone: (result: PhoneBindingResult) => void,
) {
  const confirm = useConfirm()
  // The initializer's result is kept for the life of the holder, so a different `ctl`, `purpose`
  // or `onDone` on a later render has no effect. Another purpose needs its own call of the hook.
  const [binding] = useState(() => {
    const agreement = new ConsentAgreement((page) => openLegalPage(ctl, page), confirm)
    const consentVersion = ctl.identity?.consent?.current
    // Clears the number and the code before passing the result on, so that a form opened again
    // starts empty. It may refer to `form`, which is declared further down, because it runs only
    // once a code has been answered.
    const done = (result: PhoneBindingResult) => {
      form.code.setPhone('')
      form.code.startOver()
      onDone(result)
    }
    // The key holds both account and purpose, so a code kept for binding is not picked up by a
    // change, nor by another account.
    const kept = new KeptCode(keyValue, `tovra.sentCode.${JSON.stringify([accountKeyOf(ctl), purpose])}`)
    const parts = { ctl, purpose, agreement, consentVersion, kept, onDone: done }
    const form: PhoneBinding = new PhoneBinding(parts, systemClock)
    return { purpose, agreement, form }
  })
  // Whatever `open` returns goes to React as the effect's cleanup, so keep the short arrow form.
  useEffect(() => binding.form.code.open(), [binding])
  return binding
}

interface Props {
  binding: ReturnType<typeof usePhoneBinding>
}

export function PhoneBindingSheet({ binding, close }: Props & { close: Close }) {
  const tr = useTr()
  const { code } = binding.form
  const { step } = useSyncExternalStore(code.subscribe, code.snapshot)
  const title = binding.purpose === 'bind' ? '绑定手机号' : '更换手机号'
  // The sheet refuses to close during the `verify` step, while the outcome is still open.
  return (
    <Sheet title={tr(title)} close={close} mayClose={() => step !== 'verify'}>
      <PhoneBindingForm binding={binding} />
    </Sheet>
  )
}

/** Binds a number to the account, or replaces the one that is bound. */
export function PhoneBindingForm({ binding }: Props) {
  const tr = useTr()
  const { purpose, agreement, form } = binding
  // The binding outlives this form, so the password has to be wiped on unmount; the number and the
  // code stay.
  useEffect(() => () => form.setPassword(''), [form])
  const { password } = useSyncExternalStore(form.subscribe, form.snapshot)
  const { step, error, wrong } = useSyncExternalStore(form.code.subscribe, form.code.snapshot)

  const binds = purpose === 'bind'
  const submitLabel = tr(step === 'verify' ? '处理中…' : binds ? '绑定' : '确认更换')
  // `FormError` gets an empty text while `wrong` is set. The password field appears only for a
  // change and the consent line only for a bind, matching what `PhoneBinding` demands of each.
  return (
    <Form label={submitLabel} onSubmit={() => void form.code.verify()}>
      {!binds && (
        <PasswordField
          label={tr('当前登录密码')}
          autoComplete="current-password"
          enterKeyHint="next"
          value={password}
          onChange={form.setPassword}
        />
      )}
      <PhoneCodeFields
        code={form.code}
        phoneLabel={tr(binds ? '手机号' : '新手机号')}
        placeholder={tr('11 位手机号')}
        busy={false}
      />
      <FormError text={wrong ? '' : error} />
      {binds && <ConsentLine value={agreement} />}
      <div className={styles.actions}>
        <Button type="submit" kind="primary" size="tall" wide busy={step === 'verify'}>
          {submitLabel}
        </Button>
      </div>
    </Form>
  )
}
