import { type CSSProperties, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import styles from './CollapsibleBody.module.css'
import { FoldBar } from './FoldButton.tsx'

const collapseThresholdPx = 228
const collapsedHeightPx = 168

interface Props {
  children: ReactNode
  /** From this height on it folds. */
  threshold?: number
  collapsedHeight?: number
  disabled?: boolean
  expandLabel?: string
  collapseLabel?: string
  /** Stands beside the button that folds it. */
  trailingAction?: ReactNode
}

/** Shows the beginning of a long text, until somebody wants all of it. */
export function CollapsibleBody(props: Props) {
  const {
    children,
    collapsedHeight = collapsedHeightPx,
    disabled = false,
    threshold = collapseThresholdPx,
  } = props
  const tr = useWorkbenchTr()
  const id = useId()
  const content = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState(0)
  const [isExpanded, setIsExpanded] = useState(false)
  useLayoutEffect(() => {
    const element = content.current!
    const measure = () => {
      const now = Math.ceil(element.scrollHeight)
      setHeight((before) => (Math.abs(now - before) <= 1 ? before : now))
    }
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])

  const canFold = !disabled && height > threshold
  const isFolded = canFold && !isExpanded
  const shown = isFolded ? collapsedHeight : Math.max(height + 4, collapsedHeight)
  const label = isFolded
    ? (props.expandLabel ?? tr('展开全文', 'Show more'))
    : (props.collapseLabel ?? tr('收起', 'Show less'))
  return (
    <div data-collapsible={canFold || undefined} data-collapsed={isFolded || undefined}>
      <div
        id={id}
        className={styles.viewport}
        data-folded={isFolded || undefined}
        style={canFold ? ({ '--height': `${shown}px` } as CSSProperties) : undefined}
      >
        <div ref={content} className={styles.content}>
          {children}
        </div>
      </div>
      {canFold && (
        <FoldBar
          expanded={isExpanded}
          onToggle={() => setIsExpanded(!isExpanded)}
          controls={id}
          trailingAction={props.trailingAction}
        >
          {label}
        </FoldBar>
      )}
    </div>
  )
}
