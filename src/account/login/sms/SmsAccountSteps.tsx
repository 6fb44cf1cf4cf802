import { useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { Form } from '../Form.tsx'
import { FormError } from '../FormError.tsx'
import { isConfirmed } from '../password/accountDraft.ts'
import { ExistingAccountFields } from '../password/ExistingAccountFields.tsx'
import { NewAccountFields } from '../password/NewAccountFields.tsx'
import { RememberBox, type RememberControl } from '../password/RememberBox.tsx'
import styles from '../signInForms.module.css'
import type { SmsSignIn } from './SmsSignIn.ts'

interface Props {
  form: SmsSignIn
  notice?: string
  remember?: RememberControl
  busy: boolean
}

/** What follows on a proven number without an account. */
export function SmsAccountSteps({ form, notice, remember, busy }: Props) {
  const tr = useTr()
  const { step, draft, completing, error } = useSyncExternalStore(form.subscribe, form.snapshot)
  const otherNumber = (
    <Button kind="text" wide autoFocus={step.kind === 'not-linked'} onClick={form.takeAnotherNumber}>
      {tr('换一个手机号')}
    </Button>
  )
  if (step.kind === 'not-linked') {
    return (
      <>
        <p ref={tellNews} className={styles.lead} role="status">
          {tr('这个手机号还没有绑定账号。可以用账号密码登录，或联系客服。')}
        </p>
        {otherNumber}
      </>
    )
  }
  if (step.kind !== 'register' && step.kind !== 'link') {
    return (
      <div className={styles.choices}>
        <h2 ref={tellNews} className={styles.title}>
          {tr('这个手机号还没有账号')}
        </h2>
        <Button kind="primary" size="tall" wide autoFocus onClick={() => form.choose('register')}>
          {tr('新建账号')}
        </Button>
        <Button size="tall" wide onClick={() => form.choose('link')}>
          {tr('这是我已有的账号')}
        </Button>
        {otherNumber}
      </div>
    )
  }

  const isNew = step.kind === 'register'
  const title = tr(isNew ? '你将创建一个新账号' : '登录已有账号并绑定这个手机号')
  const working = busy || completing
  const Fields = isNew ? NewAccountFields : ExistingAccountFields
  return (
    <Form label={title} focus="empty" onSubmit={() => void (busy || form.complete())}>
      {notice && <p className={styles.lead}>{tr(notice)}</p>}
      <h2 className={styles.title}>{title}</h2>
      {isNew && (
        <p className={styles.lead}>
          {tr('账号名用来登录，也方便朋友找到你；密码至少 8 位，也用来加密你的聊天。')}
        </p>
      )}
      <Fields draft={draft} edit={form.edit} />
      {remember && <RememberBox {...remember} />}
      <div className={styles.actions}>
        <FormError text={error} />
        <Button
          type="submit"
          kind="primary"
          size="tall"
          wide
          busy={working}
          disabled={isNew && !isConfirmed(draft)}
        >
          {tr(isNew ? '完成注册' : '登录并绑定')}
        </Button>
      </div>
      <Button kind="text" wide disabled={working} onClick={() => form.choose('choose')}>
        {tr('返回')}
      </Button>
    </Form>
  )
}
