/*
 * Shows what is left to do after a sign-in with Apple: proving a phone number, or filling in a new
 * or an existing account. A LinkCompletion holds the state, and its provingPhone picks the view.
 * SmsCodePanel works on form.phoneHost, which clears provingPhone once the proof is there, so the
 * account form takes its place. From that form the user can switch between the two kinds of
 * account, and from either view leave through onCancel.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { ConsentLine } from '../ConsentLine.tsx'
import { Form } from '../Form.tsx'
import { FormError } from '../FormError.tsx'
import { isConfirmed } from '../password/accountDraft.ts'
import { ExistingAccountFields } from '../password/ExistingAccountFields.tsx'
import { NewAccountFields } from '../password/NewAccountFields.tsx'
import { RememberBox, type RememberControl } from '../password/RememberBox.tsx'
import styles from '../signInForms.module.css'
import { SmsCodePanel } from '../sms/SmsCodePanel.tsx'
import type { SmsSignInHost } from '../sms/SmsSignIn.ts'
import { LinkCompletion } from './LinkCompletion.ts'

interface Props {
  /** What the sign-in with Apple came to. */
  apple: { ticket: string; needsPhone: boolean; consentVersion?: string }
  host: SmsSignInHost
  remember: RememberControl
  busy: boolean
  onCancel: () => void
}

export function LinkCompletionPanel({ apple, host, remember, busy, onCancel }: Props) {
  const tr = useTr()
  // Made once, from the first apple and host. Later values of these props don't reach the form, so
  // another ticket needs a new mount.
  const [form] = useState(() => new LinkCompletion(apple, host))
  const state = useSyncExternalStore(form.subscribe, form.snapshot)
  // open returns its own cleanup, so submit drops a reply that comes after unmounting.
  useEffect(() => form.open(), [form])

  const { registering, draft, provingPhone, phoneNotice, phonePending, error, asksTerms } = state
  const backToLogin = (
    <Button kind="text" wide onClick={onCancel}>
      {tr('返回登录')}
    </Button>
  )
  // The draft lives in the form and not in the fields, so a name and password typed before this
  // step are still there after it.
  if (provingPhone) {
    return (
      <>
        <h2 className={styles.title}>{tr('验证手机号')}</h2>
        <p className={styles.lead}>{tr('在中国大陆注册需要先验证手机号，验证后接着完成注册。')}</p>
        <SmsCodePanel
          intent="pending"
          focused
          host={form.phoneHost}
          consentGiven
          notice={phoneNotice}
          remember={remember}
          busy={busy}
        />
        {backToLogin}
      </>
    )
  }

  const title = tr(registering ? '完善账号' : '登录已有账号并绑定 Apple')
  // Both components take the same draft and edit, so one tag below serves either. A switch mounts
  // new inputs, while name and password stay in the draft.
  const Fields = registering ? NewAccountFields : ExistingAccountFields
  return (
    <Form label={title} focus="empty" onSubmit={() => void (busy || form.submit())}>
      {registering && <p className={styles.lead}>{tr('你将创建一个新账号')}</p>}
      <h2 className={styles.title}>{title}</h2>
      <p className={styles.lead}>
        {registering
          ? tr(
              '你已通过 Apple 登录。设置一个 Pemberlo 账号名和密码，以后在电脑上也能登录；密码也用来加密你的聊天。',
            )
          : tr('用你的 Pemberlo 账号密码登录，这个 Apple ID 会绑定到那个账号。')}
      </p>
      {phonePending && <Notice>{tr('手机号已验证')}</Notice>}
      <Fields draft={draft} edit={form.edit} />
      <RememberBox {...remember} />
      <FormError text={error} />
      {asksTerms && <ConsentLine value={host.agreement} />}
      <div className={styles.actions}>
        <Button
          type="submit"
          kind="primary"
          size="tall"
          wide
          busy={busy || state.busy}
          disabled={registering && !isConfirmed(draft)}
        >
          {tr(registering ? '完成' : '登录并绑定')}
        </Button>
      </div>
      <Button kind="text" wide onClick={() => form.setRegistering(!registering)}>
        {tr(registering ? '已有 Pemberlo 账号？登录并绑定' : '没有账号？新建一个')}
      </Button>
      {backToLogin}
    </Form>
  )
}
