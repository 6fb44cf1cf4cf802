import type { ReactNode, Ref } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import styles from './CallButton.module.css'

interface CallButtonProps {
  icon: IconName
  /** Stands under it, except over a picture. */
  label: string
  /** What it does, where the label only says how things are. */
  action?: string
  /** A second, smaller line. */
  hint?: string | undefined
  /** Over the camera's picture. */
  onPicture?: boolean
  /** It ends the call. */
  ends?: boolean
  /** Strikes the icon through. */
  isOff?: boolean
  /** Its disc is lit; the name says what a press does, and so no state. */
  isLit?: boolean
  expanded?: boolean
  disabled?: boolean
  ref?: Ref<HTMLButtonElement> | undefined
  onClick: () => void
}

/** One of the round buttons of a call. */
export function CallButton(props: CallButtonProps) {
  const { icon, label, action = label, hint, onPicture, ends, isOff, isLit, expanded } = props
  const size = onPicture ? 22 : 24
  const words: ReactNode = onPicture ? null : (
    <span>
      {label}
      {hint && <small className={styles.hint}>{hint}</small>}
    </span>
  )
  return (
    <button
      ref={props.ref}
      type="button"
      className={styles.button}
      data-on-picture={onPicture || undefined}
      data-ends={ends || undefined}
      data-off={isOff || undefined}
      data-lit={isLit || undefined}
      data-once={ends || undefined}
      aria-label={action}
      title={action}
      aria-expanded={expanded}
      disabled={props.disabled}
      onClick={props.onClick}
    >
      <span className={styles.disc}>
        <Icon name={icon} size={size} full />
      </span>
      {words}
    </button>
  )
}
