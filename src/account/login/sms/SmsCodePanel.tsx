import { useEffect, useState, useSyncExternalStore } from 'react'
import { PhoneCodeFields } from '#account/phone/PhoneCodeFields.tsx'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { ConsentLine } from '../ConsentLine.tsx'
import { Form } from '../Form.tsx'
import { FormError } from '../FormError.tsx'
import type { RememberControl } from '../password/RememberBox.tsx'
import styles from '../signInForms.module.css'
import { SmsAccountSteps } from './SmsAccountSteps.tsx'
import { type Credentials, type SmsIntent, SmsSignIn, type SmsSignInHost } from './SmsSignIn.ts'

interface Props {
  intent: SmsIntent
  /** The user is looking at another way in; the form stays as it is. */
  hidden?: boolean
  /** The user was led here, and begins with the number. */
  focused?: boolean
  host: SmsSignInHost
  /** The terms were accepted on the way here. */
  consentGiven?: boolean
  notice?: string
  prefill?: Credentials
  remember?: RememberControl
  busy: boolean
}

const submitLabels: Record<SmsIntent, string> = { signin: '登录 / 注册', reset: '下一步', pending: '验证' }

/** Signs in, or goes on to a new account, with a mobile number and the code sent to it. */
export function SmsCodePanel(props: Props) {
  const { intent, hidden, focused, host, consentGiven, notice, prefill, remember, busy } = props
  const tr = useTr()
  const [form] = useState(
    () => new SmsSignIn(intent, host, systemClock, { prefill, asksTerms: !consentGiven }),
  )
  const state = useSyncExternalStore(form.subscribe, form.snapshot)
  const code = useSyncExternalStore(form.code.subscribe, form.code.snapshot)
  useEffect(() => form.open(), [form])
  useEffect(() => {
    if (hidden) form.leave()
  }, [form, hidden])

  const { step, info, asksTerms } = state
  useBackHandlerWhen(!hidden && step.kind !== 'code', () => {
    form.back()
    return true
  })
  if (step.kind !== 'code') {
    return <SmsAccountSteps form={form} notice={notice} remember={remember} busy={busy} />
  }
  const working = busy || code.step !== undefined
  return (
    <Form
      label={tr('手机号验证码')}
      focus={(focused || step.again) && 'first'}
      onSubmit={() => void (busy || form.code.verify())}
    >
      {notice && <p className={styles.lead}>{tr(notice)}</p>}
      <PhoneCodeFields code={form.code} phoneLabel={tr('手机号')} busy={busy} />
      {asksTerms && <ConsentLine value={host.agreement} />}
      <div className={styles.actions}>
        {info && <Notice>{tr(info)}</Notice>}
        <FormError text={code.wrong ? '' : code.error} />
        <Button type="submit" kind="primary" size="tall" wide busy={working && code.step !== 'send'}>
          {tr(submitLabels[intent])}
        </Button>
      </div>
      {intent === 'signin' && <p className={styles.hint}>{tr('没注册过的号码，验证后可以直接创建账号')}</p>}
    </Form>
  )
}
