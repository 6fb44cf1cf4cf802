/*
 * Draws a phone field and a code field for a form whose state lives outside React. The form is
 * read through its subscription, edits go straight to its setters, and the button label, the hint
 * and the errors are worked out from one snapshot on each render. Sending starts from the button
 * or from Enter in the phone field, both through the same function, and a successful send moves
 * the focus on to the code.
 */
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { phoneInputMaxLength } from './cnMobile.ts'
import type { PhoneCode } from './PhoneCode.ts'
import styles from './PhoneCodeFields.module.css'
import { smsStatusText } from './smsStatus.ts'

interface Props<Proof> {
  code: PhoneCode<Proof>
  phoneLabel: string
  placeholder?: string
  /** The screen around the fields is at work. */
  busy: boolean
}

/** A mobile number and the code that proves it. */
export function PhoneCodeFields<Proof>({ code: form, phoneLabel, placeholder, busy }: Props<Proof>) {
  const tr = useTr()
  const state = useSyncExternalStore(form.subscribe, form.snapshot)
  const phoneInput = useRef<HTMLInputElement>(null)
  const codeInput = useRef<HTMLInputElement>(null)
  const { phone, code, sent, secondsLeft, step, error, wrong } = state
  // An error belongs to the one field that `wrong` names; while `wrong` names neither, no field
  // shows it.
  const errorAt = (field: 'phone' | 'code') => (wrong === field && error ? tr(error) : undefined)
  const status = sent && smsStatusText(sent.status, sent.maskedPhone, tr)
  const failed = sent?.status === 'failed'
  // Depends on `wrong` alone, so typing in one field while the other is marked doesn't pull the
  // focus away.
  useEffect(() => {
    if (wrong === 'phone') phoneInput.current?.focus()
    if (wrong === 'code') codeInput.current?.select()
  }, [wrong])

  const send = async () => {
    // The focus moves only when the form's send gives a truthy answer; otherwise it stays where
    // the user left it.
    if (!busy && (await form.send())) codeInput.current?.focus()
  }
  const sendLabel = () => {
    if (step === 'send') return tr('发送中…')
    if (secondsLeft > 0) return fillPlaceholders(tr('{n} 秒后重新获取'), { n: secondsLeft })
    return tr(sent ? '重新获取' : '获取验证码')
  }
  return (
    <div className={styles.fields}>
      <TextField
        ref={phoneInput}
        label={phoneLabel}
        type="tel"
        name="phone"
        autoComplete="tel-national"
        enterKeyHint={sent ? 'next' : 'send'}
        maxLength={phoneInputMaxLength}
        placeholder={placeholder}
        before="+86"
        value={phone}
        onChange={form.setPhone}
        onBlur={form.groupPhone}
        onKeyDown={(event) => {
          // Enter asks for a code only before one was sent and outside the countdown. After that
          // the key keeps its usual effect, such as submitting a form around the fields.
          if (event.key !== 'Enter' || sent || secondsLeft > 0) return
          event.preventDefault()
          void send()
        }}
        error={errorAt('phone')}
      />
      <TextField
        ref={codeInput}
        label={tr('验证码')}
        name="code"
        inputMode="numeric"
        autoComplete="one-time-code"
        autoCapitalize="none"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="go"
        value={code}
        onChange={form.setCode}
        error={errorAt('code') ?? (failed ? status : undefined)}
        hint={
          status && (
            <span className={styles.status}>
              {sent?.status === 'delivered' && <Icon name="check" size={14} full />}
              {status}
            </span>
          )
        }
        after={
          <Button
            kind="text"
            size="small"
            busy={step === 'send'}
            disabled={busy || step === 'verify' || secondsLeft > 0}
            onClick={() => void send()}
          >
            {sendLabel()}
          </Button>
        }
      />
    </div>
  )
}
