import { useEffect, useState, useSyncExternalStore } from 'react'
import { currentLocale, useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { AccountIdentity } from '#shared/account/identity.ts'
import { Button } from '#ui/kit/Button.tsx'
import { legalPageUrl, openExternal } from '../legalPages.ts'
import { ConsentAgreement } from '../login/ConsentAgreement.ts'
import { ConsentLine } from '../login/ConsentLine.tsx'
import { Form } from '../login/Form.tsx'
import { FormError } from '../login/FormError.tsx'
import { PasswordField } from '../login/PasswordField.tsx'
import styles from '../login/signInForms.module.css'
import { PhoneCodeFields } from '../phone/PhoneCodeFields.tsx'
import { PhoneBinding, type PhoneBindingResult } from './PhoneBinding.ts'

interface Props {
  ctl: MultiNodeController
  purpose: 'bind' | 'change'
  regime: AccountIdentity['regime'] | undefined
  consentVersion?: string
  onDone: (result: PhoneBindingResult) => void
}

export function PhoneBindingForm({ ctl, purpose, regime, consentVersion, onDone }: Props) {
  const tr = useTr()
  const [agreement] = useState(
    () =>
      new ConsentAgreement((page) => {
        const base = ctl.httpAuth()?.base
        if (base) openExternal(legalPageUrl(base, page, regime, currentLocale()))
      }),
  )
  const [form] = useState(
    () => new PhoneBinding({ ctl, purpose, agreement, consentVersion, onDone }, systemClock),
  )
  const { password } = useSyncExternalStore(form.subscribe, form.snapshot)
  const { step, error, wrong } = useSyncExternalStore(form.code.subscribe, form.code.snapshot)
  useEffect(() => form.code.open(), [form])

  const binds = purpose === 'bind'
  const submitLabel = tr(step === 'verify' ? '处理中…' : binds ? '绑定' : '确认更换')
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
