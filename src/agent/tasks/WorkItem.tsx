import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './work.module.css'
import type { Fact } from './workTexts.ts'

interface Props {
  /** What kind of thing it is, or that it moves. */
  sign: ReactNode
  name: string
  /** How it stands, in one line. */
  line: string
  /** What a tap does, for those who don't see the arrow. */
  hint: string
  isOpen: boolean
  onToggle: () => void
  /** Ends it. */
  action?: ReactNode
  facts?: readonly Fact[]
  /** Why what the user asked for didn't happen. */
  warning?: string
  children?: ReactNode
}

/** One thing that a computer does on its own; a tap unfolds what it puts out. */
export function WorkItem({
  sign,
  name,
  line,
  hint,
  isOpen,
  onToggle,
  action,
  facts,
  warning,
  children,
}: Props) {
  return (
    <li className={styles.item}>
      <div className={styles.line}>
        <button type="button" className={styles.head} aria-expanded={isOpen} title={hint} onClick={onToggle}>
          <span className={styles.sign}>{sign}</span>
          <span className={styles.words}>
            <span className={styles.name}>{name}</span>
            <span className={styles.state}>{line}</span>
          </span>
          <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />
        </button>
        {action}
      </div>
      {warning && (
        <p role="alert" className={styles.warning}>
          {warning}
        </p>
      )}
      {facts && facts.length > 0 && (
        <dl className={styles.facts}>
          {facts.map(([title, value]) => (
            <div key={title}>
              <dt>{title}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {children}
    </li>
  )
}
