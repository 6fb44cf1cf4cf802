import { type ReactNode, useRef } from 'react'
import { FoldBar } from '../../discussion/FoldButton.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import styles from './folding.module.css'
import { useFolding } from './useFolding.ts'

interface Props {
  text: string
  maxLines: number
  expanded: boolean
  onToggle: () => void
  /** Stands beside the button while all of it is shown. */
  trailingAction?: ReactNode
}

/** The words of a task as the heading of its page, folded when they are many. */
export function FoldableTaskTitle({ text, maxLines, expanded, onToggle, trailingAction }: Props) {
  const tr = useWorkbenchTr()
  const content = useRef<HTMLSpanElement>(null)
  const { canFold, style } = useFolding(content, maxLines, expanded)
  return (
    <>
      <h3 className={styles.title} data-folded={(canFold && !expanded) || undefined} style={style}>
        <span ref={content} className={styles.words}>
          {text}
        </span>
      </h3>
      {canFold && (
        <FoldBar expanded={expanded} onToggle={onToggle} trailingAction={trailingAction}>
          {expanded ? tr('收起', 'Collapse') : tr('展开全文', 'Expand')}
        </FoldBar>
      )}
    </>
  )
}
