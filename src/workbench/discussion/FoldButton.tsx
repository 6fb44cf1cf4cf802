import type { ReactNode } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './FoldButton.module.css'

interface Props {
  expanded: boolean
  onToggle: () => void
  /** The id of what it folds. */
  controls?: string
  children: ReactNode
}

/** Shows all of a long text, or only its beginning. */
export const FoldButton = ({ expanded, onToggle, controls, children }: Props) => (
  <button
    type="button"
    className={styles.button}
    aria-expanded={expanded}
    aria-controls={controls}
    onClick={onToggle}
  >
    {children}
  </button>
)

/** A `FoldButton` in a line of its own, which has room for something else while all is shown. */
export const FoldBar = ({ children, trailingAction, ...fold }: Props & { trailingAction?: ReactNode }) => (
  <div className={styles.bar}>
    <FoldButton {...fold}>
      {children}
      <Icon name={fold.expanded ? 'chevronUp' : 'chevronDown'} size={14} />
    </FoldButton>
    {fold.expanded && trailingAction}
  </div>
)
