import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { keepFree } from '#ui/keptFree.ts'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'
import styles from './PlusButton.module.css'

interface Props {
  /** Whether its tray is. */
  open: boolean
  /** Several models answer together. */
  fusion?: boolean
  title?: string
  disabled?: boolean
  onToggle: () => void
}

/** Opens the tray with everything that a message can carry besides its text. */
export function PlusButton({ open, fusion, title, disabled, onToggle }: Props) {
  const tr = useTr()
  return (
    <button
      ref={keepFree}
      type="button"
      className={styles.plus}
      data-fusion={fusion || undefined}
      aria-label={tr('更多')}
      data-once
      aria-haspopup="menu"
      aria-expanded={open}
      title={title}
      disabled={disabled}
      onMouseDown={preventButtonFocusSteal}
      onClick={(event) => {
        // Whoever leaves the tray by key comes back here.
        if (!open) event.currentTarget.focus({ preventScroll: true })
        onToggle()
      }}
    >
      <Icon name="plus" size={22} full />
    </button>
  )
}
