import type { ComponentProps } from 'react'
import { useTr } from '#i18n/locale.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { TextField } from '#ui/kit/TextField.tsx'

/** An account's name, in the form that the relay knows as soon as it is typed. */
export function AccountField({
  onChange,
  ...rest
}: Omit<ComponentProps<typeof TextField>, 'label' | 'autoComplete'>) {
  const tr = useTr()
  return (
    <TextField
      label={tr('账号')}
      name="username"
      autoComplete="username"
      autoCapitalize="none"
      autoCorrect="off"
      spellCheck={false}
      enterKeyHint="next"
      {...rest}
      onChange={(typed) => onChange(normalizeAccount(typed))}
    />
  )
}
