/*
 * Draws the fields for a new account: its name, then the password twice in a labelled group. The
 * text lives in the caller's draft, so it outlasts a switch to the fields of an existing account.
 * RepeatedPassword gets the first password too, because it shows the mismatch itself.
 */
import { useTr } from '#i18n/locale.ts'
import styles from '../signInForms.module.css'
import { AccountField } from './AccountField.tsx'
import type { AccountDraft } from './accountDraft.ts'
import { PasswordField } from './PasswordField.tsx'
import { RepeatedPassword } from './RepeatedPassword.tsx'

interface Props {
  draft: AccountDraft
  /**
   * Each call carries one field, such as the username alone, already normalized by AccountField.
   * The owner must merge it; replacing the draft would lose the other fields.
   */
  edit: (change: Partial<AccountDraft>) => void
}

export function NewAccountFields({ draft, edit }: Props) {
  const tr = useTr()
  const { username, password, confirmation, isRemembered } = draft
  return (
    <>
      <div className={styles.newName}>
        <AccountField
          value={username}
          onChange={(value) => edit({ username: value })}
          placeholder={tr('4-20 位字母或数字，注册后不可修改')}
          minLength={4}
          maxLength={20}
        />
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out freely. */}
      <div role="group" aria-label={tr('设置密码（输两次）')}>
        <PasswordField
          label={tr('密码')}
          name="new-password"
          autoComplete="new-password"
          enterKeyHint="next"
          placeholder={tr('至少 8 位')}
          value={password}
          canShow={!isRemembered}
          onChange={(value) => edit({ password: value })}
        />
        <RepeatedPassword
          password={password}
          value={confirmation}
          onChange={(value) => edit({ confirmation: value })}
        />
      </div>
    </>
  )
}
