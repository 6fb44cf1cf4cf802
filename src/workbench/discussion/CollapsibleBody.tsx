/*
 * Measures its content and, if that is higher than the threshold, shows only the beginning with a
 * bar to unfold it. The content is measured inside the viewport that gets folded, and a resize
 * observer keeps the height up to date when pictures load or the width changes. Whether it folds
 * is derived from that height at each render; only the user's choice is state of its own.
 */
import { type CSSProperties, type ReactNode, useId, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { motionEasing, prefersReducedMotion } from '#ui/motion.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import styles from './CollapsibleBody.module.css'
import { FoldBar } from './FoldButton.tsx'

/**
 * Higher than the folded height on purpose of the arithmetic: a text of 200 px stays whole, and
 * one of 229 px hides 61 px, so folding is never for a line or less.
 */
const collapseThresholdPx = 228
const collapsedHeightPx = 168
const foldingMs = 260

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
  const viewport = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState(0)
  const [isExpanded, setIsExpanded] = useState(false)
  useLayoutEffect(() => {
    const element = content.current!
    const measure = () => {
      const now = Math.ceil(element.scrollHeight)
      // A difference of 1 px is ignored: 300 stays at 301 and changes at 302, so rounding can't
      // cause renders over and over.
      setHeight((before) => (Math.abs(now - before) <= 1 ? before : now))
    }
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])

  const canFold = !disabled && height > threshold
  const isFolded = canFold && !isExpanded
  const toggle = () => {
    // The old height has to be read before the state changes, and `flushSync` puts the new one
    // into the DOM before it is read. Without it both heights would be equal and nothing would
    // move.
    const element = viewport.current!
    const before = element.offsetHeight
    flushSync(() => setIsExpanded(!isExpanded))
    if (prefersReducedMotion()) return
    const heights = [before, element.offsetHeight].map((px) => ({ height: `${px}px` }))
    element.animate(heights, { duration: foldingMs, easing: motionEasing })
  }
  const label = isFolded
    ? (props.expandLabel ?? tr('展开全文', 'Show more'))
    : (props.collapseLabel ?? tr('收起', 'Show less'))
  return (
    <div data-collapsible={canFold || undefined} data-collapsed={isFolded || undefined}>
      <div
        ref={viewport}
        id={id}
        className={styles.viewport}
        data-folds={canFold || undefined}
        data-folded={isFolded || undefined}
        style={{ '--folded': `${collapsedHeight}px` } as CSSProperties}
      >
        <div ref={content} className={styles.content}>
          {children}
        </div>
      </div>
      {canFold && (
        <FoldBar expanded={isExpanded} onToggle={toggle} controls={id} trailingAction={props.trailingAction}>
          {label}
        </FoldBar>
      )}
    </div>
  )
}
