import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { preventButtonFocusSteal } from '../preventButtonFocusSteal.ts'
import styles from './QuotedInDraft.module.css'

interface Props {
  disabled?: boolean
  /** What taking it away is called, if it is no quote. */
  removeLabel?: string
  onRemove: () => void
  /** What is quoted. */
  children: ReactNode
}

/** Stands above the field while the message that is being written answers another one, or carries a place. */
export function QuotedInDraft({ disabled, removeLabel, onRemove, children }: Props) {
  const tr = useTr()
  return (
    <div className={styles.quote}>
      <span className={styles.content}>{children}</span>
      <IconButton
        icon="close"
        label={removeLabel ?? tr('移除引用')}
        disabled={disabled}
        onMouseDown={preventButtonFocusSteal}
        onClick={onRemove}
      />
    </div>
  )
}
