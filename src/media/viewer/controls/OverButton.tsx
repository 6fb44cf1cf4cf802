import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Spinner } from '#ui/kit/Spinner.tsx'
import styles from './controls.module.css'

interface Props {
  icon: IconName
  label: string
  /** More than the label says, for whoever points at it. */
  title?: string
  disabled?: boolean
  busy?: boolean
  onClick: () => void
}

/** A button on a picture, to be seen on any. */
export const OverButton = ({ icon, label, title = label, disabled, busy, onClick }: Props) => (
  <button
    type="button"
    className={styles.button}
    aria-label={label}
    title={title}
    disabled={disabled || busy}
    onClick={onClick}
  >
    {busy ? <Spinner size={18} /> : <Icon name={icon} size={icon === 'close' ? 18 : 20} full />}
  </button>
)
