import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { PasswordField } from './PasswordField.tsx'

interface Props {
  /** What it has to be the same as. */
  password: string
  value: string
  onChange: (value: string) => void
}

/** A new password once more, for it was typed unseen. */
export function RepeatedPassword({ password, value, onChange }: Props) {
  const tr = useTr()
  const [repeated, setRepeated] = useState(false)
  return (
    <PasswordField
      label={tr('确认密码')}
      name="confirm-password"
      autoComplete="new-password"
      enterKeyHint="done"
      placeholder={tr('再次输入上面的密码')}
      value={value}
      onChange={onChange}
      onBlur={() => setRepeated(value !== '')}
      onKeyDown={(event) => event.key === 'Enter' && setRepeated(true)}
      error={repeated && value !== password ? tr('两次输入的密码不一致') : undefined}
    />
  )
}
