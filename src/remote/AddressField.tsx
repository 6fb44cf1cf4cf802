import type { ReactNode, Ref } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './AddressField.module.css'

interface Props {
  ref?: Ref<HTMLInputElement>
  label: string
  placeholder: string
  value: string
  disabled?: boolean
  /** It stands among buttons that are raised, too. */
  raised?: boolean
  onType: (typed: string) => void
  onSubmit: () => void
  /** Stands at its end. */
  children?: ReactNode
}

/** Where a page on a computer is, or the next one shall be. */
export const AddressField = ({ ref, label, raised, onType, onSubmit, children, ...input }: Props) => (
  <form
    className={styles.form}
    data-raised={raised || undefined}
    onSubmit={(event) => {
      event.preventDefault()
      onSubmit()
    }}
  >
    <Icon name="globe" size={16} full={!raised} />
    <input
      {...input}
      ref={ref}
      type="text"
      inputMode="url"
      enterKeyHint="go"
      autoComplete="off"
      autoCorrect="off"
      autoCapitalize="none"
      spellCheck={false}
      aria-label={label}
      className={styles.input}
      onChange={(event) => onType(event.target.value)}
    />
    {children}
  </form>
)
