import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import styles from '../signInForms.module.css'
import { AccountField } from './AccountField.tsx'
import type { AccountDraft } from './accountDraft.ts'
import { PasswordField } from './PasswordField.tsx'

interface Props {
  draft: AccountDraft
  edit: (change: Partial<AccountDraft>) => void
}

export function NewAccountFields({ draft, edit }: Props) {
  const tr = useTr()
  const [repeated, setRepeated] = useState(false)
  const { username, password, confirmation, isRemembered } = draft
  const differs = repeated && confirmation !== password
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
        <PasswordField
          label={tr('确认密码')}
          name="confirm-password"
          autoComplete="new-password"
          enterKeyHint="done"
          placeholder={tr('再次输入上面的密码')}
          value={confirmation}
          onChange={(value) => edit({ confirmation: value })}
          onBlur={() => setRepeated(true)}
          onKeyDown={(event) => event.key === 'Enter' && setRepeated(true)}
          error={differs ? tr('两次输入的密码不一致') : undefined}
        />
      </div>
    </>
  )
}
