import styles from './Badge.module.css'

interface Props {
  /** Nothing is drawn for 0; more than 99 shows as "99+". */
  count: number
  /** For chats that are muted. */
  quiet?: boolean
  /** At the corner of an icon it is smaller, on a tab it has a ring around it. */
  on?: 'row' | 'button' | 'tab'
  /** Says what is counted, where that isn't plain. */
  label?: string
}

export const Badge = ({ count, quiet, on = 'row', label }: Props) =>
  count > 0 && (
    <span
      className={styles.badge}
      data-quiet={quiet || undefined}
      data-on={on}
      {...(label && { role: 'img', 'aria-label': label })}
    >
      {count > 99 ? '99+' : count}
    </span>
  )

/** Something new that has no number. */
export const BadgeDot = ({ label, quiet, on }: { label: string; quiet?: boolean; on?: 'tab' }) => (
  <span className={styles.dot} data-quiet={quiet || undefined} data-on={on} role="img" aria-label={label} />
)
