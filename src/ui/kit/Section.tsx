import { type ReactNode, useId } from 'react'
import { Icon } from '../icons/Icon.tsx'
import styles from './Section.module.css'

interface Props {
  title?: ReactNode
  /** Names it to assistive technology where the title says less. */
  label?: string
  /** A few words at the right end of the head. */
  note?: ReactNode
  /** With `onToggle` the head folds the section; `open` says whether it is unfolded. */
  open?: boolean
  onToggle?: () => void
  children: ReactNode
}

/** A head and the card below it. */
export function Section({ title, label, note, open = true, onToggle, children }: Props) {
  const id = useId()
  return (
    <section className={styles.section} aria-label={label} aria-labelledby={title && !label ? id : undefined}>
      {title && (
        <div className={styles.head}>
          <h2 id={id} className={styles.title}>
            {onToggle ? (
              <button type="button" className={styles.toggle} aria-expanded={open} onClick={onToggle}>
                <Icon name={open ? 'chevronUp' : 'chevronDown'} size={14} />
                {title}
              </button>
            ) : (
              title
            )}
          </h2>
          {note && <span className={styles.note}>{note}</span>}
        </div>
      )}
      {open && children}
    </section>
  )
}
