import { type ComponentProps, type ReactNode, useRef, useState } from 'react'
import { FoldButton } from '../../discussion/FoldButton.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import styles from './folding.module.css'
import { useFolding } from './useFolding.ts'

const summaryClampLines = 3

interface Props {
  taskText: string
  /** What makes it the button of its row. */
  buttonProps: Omit<ComponentProps<'button'>, 'className' | 'style' | 'children'>
  /** Marks beside the text. */
  leading?: ReactNode
  trailing?: ReactNode
  /** Stands below the text. */
  footer: ReactNode
}

/** The words of a task in a list, folded when they are many. Unfolding doesn't open the task. */
export function FoldableTaskSummary({ taskText, buttonProps, leading, trailing, footer }: Props) {
  const tr = useWorkbenchTr()
  const content = useRef<HTMLSpanElement>(null)
  const [isExpanded, setIsExpanded] = useState(false)
  const { canFold, style } = useFolding(content, summaryClampLines, isExpanded)
  return (
    <>
      <button type="button" {...buttonProps} className={styles.summary}>
        {leading}
        <span className={styles.main}>
          <span className={styles.text} data-folded={(canFold && !isExpanded) || undefined} style={style}>
            <span ref={content} className={styles.words}>
              {taskText}
            </span>
          </span>
          {footer}
        </span>
        {trailing}
      </button>
      {canFold && (
        <FoldButton expanded={isExpanded} onToggle={() => setIsExpanded(!isExpanded)}>
          {isExpanded ? tr('收起', 'Collapse') : tr('展开', 'Expand')}
        </FoldButton>
      )}
    </>
  )
}
