/*
 * Shows a field for a web address with its submit button; the text lives with the caller, going
 * out through onType and coming back as `typed`.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { AddressField } from '../AddressField.tsx'

interface Props {
  typed: string
  /** Where the browser is. */
  address: string | undefined
  disabled: boolean
  onType: (typed: string) => void
  onOpen: () => void
}

/**
 * The field can submit without the button, so onSubmit checks for blank text and `disabled`
 * itself.
 */
export function AddressForm({ typed, address, disabled, onType, onOpen }: Props) {
  const tr = useTr()
  return (
    <AddressField
      raised
      label={tr('网页地址')}
      placeholder={address ?? 'https://'}
      value={typed}
      disabled={disabled}
      onType={onType}
      onSubmit={() => typed.trim() && !disabled && onOpen()}
    >
      <Button type="submit" kind="text" disabled={disabled || !typed.trim()}>
        {tr('打开')}
      </Button>
    </AddressField>
  )
}
