/*
 * Draws name and password for an account that exists, both when logging in and when linking an
 * Apple ID. The text lives in the caller's draft.
 */
import { useTr } from '#i18n/locale.ts'
import { AccountField } from './AccountField.tsx'
import type { AccountDraft } from './accountDraft.ts'
import { PasswordField } from './PasswordField.tsx'

interface Props {
  draft: AccountDraft
  /**
   * Gets only the changed field, to be merged into the draft.
   */
  edit: (change: Partial<AccountDraft>) => void
}

export function ExistingAccountFields({ draft, edit }: Props) {
  const tr = useTr()
  return (
    <>
      <AccountField value={draft.username} onChange={(username) => edit({ username })} />
      <PasswordField
        label={tr('密码')}
        name="password"
        autoComplete="current-password"
        enterKeyHint="go"
        value={draft.password}
        canShow={!draft.isRemembered}
        onChange={(password) => edit({ password })}
      />
    </>
  )
}
