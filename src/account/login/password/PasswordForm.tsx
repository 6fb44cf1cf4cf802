/*
 * Shows the form for logging in or registering with a password, on top of a SignIn that holds the
 * draft, the flags and the actions. Typing, the remember box and submitting call the SignIn, and
 * its new snapshot draws the form again. registering picks fields, heading and wording, while the
 * caller supplies the links and any error from outside the form.
 */
import { type ReactNode, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { ConsentLine } from '../ConsentLine.tsx'
import { Form } from '../Form.tsx'
import { FormError } from '../FormError.tsx'
import { canSubmit, type SignIn } from '../SignIn.ts'
import styles from '../signInForms.module.css'
import { ExistingAccountFields } from './ExistingAccountFields.tsx'
import { NewAccountFields } from './NewAccountFields.tsx'
import { RememberBox } from './RememberBox.tsx'

interface Props {
  signIn: SignIn
  /** Refusals that don't come from the form. */
  error: ReactNode
  /** Ways on for whoever can't fill it in. */
  links: ReactNode
}

export function PasswordForm({ signIn, error, links }: Props) {
  const tr = useTr()
  // Both functions are handed over without their object, so SignIn has to keep them bound to
  // itself.
  const state = useSyncExternalStore(signIn.subscribe, signIn.snapshot)
  // busy shows the button at work, while a provider only disables it, since another way of signing
  // in is chosen. needsPassword sets the form's focus and adds the note at the end.
  const { draft, registering, remember, busy, provider, needsPassword } = state
  return (
    <Form
      label={tr(registering ? '注册' : '登录')}
      focus={needsPassword ? 'empty' : undefined}
      onSubmit={() => void signIn.submit()}
    >
      {registering && <h2 className={styles.title}>{tr('你将创建一个新账号')}</h2>}
      {registering ? (
        <NewAccountFields draft={draft} edit={signIn.edit} />
      ) : (
        <ExistingAccountFields draft={draft} edit={signIn.edit} />
      )}
      <div className={styles.boxes}>
        <RememberBox value={remember} onChange={signIn.setRemember} />
        {error}
        <FormError text={state.error} />
        <ConsentLine value={signIn.agreement} />
      </div>
      <div className={styles.actions}>
        <Button
          type="submit"
          kind="primary"
          size="tall"
          wide
          busy={busy}
          disabled={!canSubmit(state) || provider !== undefined}
        >
          {tr(registering ? '注册并连接' : '登录并连接')}
        </Button>
      </div>
      <div className={styles.links}>{links}</div>
      {needsPassword && (
        <p ref={tellNews} className={styles.hint} role="status">
          {tr('这个账号还需要用密码登录一次(以后无论哪台设备都不用再输)。')}
        </p>
      )}
    </Form>
  )
}
