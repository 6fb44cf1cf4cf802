import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import styles from './AddressForm.module.css'

interface Props {
  typed: string
  /** Where the browser is. */
  address: string | undefined
  disabled: boolean
  onType: (typed: string) => void
  onOpen: () => void
}

export function AddressForm({ typed, address, disabled, onType, onOpen }: Props) {
  const tr = useTr()
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault()
        if (typed.trim() && !disabled) onOpen()
      }}
    >
      <Icon name="globe" size={16} />
      <input
        type="text"
        inputMode="url"
        enterKeyHint="go"
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="none"
        spellCheck={false}
        aria-label={tr('网页地址')}
        className={styles.input}
        placeholder={address ?? 'https://'}
        value={typed}
        disabled={disabled}
        onChange={(event) => onType(event.target.value)}
      />
      <Button type="submit" kind="text" disabled={disabled || !typed.trim()}>
        {tr('打开')}
      </Button>
    </form>
  )
}
