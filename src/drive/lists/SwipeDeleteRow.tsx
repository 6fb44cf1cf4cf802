import { type ReactNode, type TouchEvent, useId, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import styles from './SwipeDeleteRow.module.css'

/** How wide the button is that a swipe uncovers. */
const buttonWidth = 88
const lockDistance = 12

interface Props {
  rowKey: string
  /** Its button is uncovered. The list knows which row's is, at most one. */
  open: boolean
  onOpenChange: (key: string | null) => void
  onTap: () => void
  /** Without it the row stays where it is. */
  onDelete?: () => void
  /** A button behind the row, which must lead to deletion too; else whoever has no finger gets one for that alone. */
  action?: ReactNode
  children: ReactNode
}

interface Drag {
  x: number
  y: number
  /** Where the row is, once it follows the finger. */
  offset?: number
}

/** A row of a `Card` that slides aside to uncover a button that deletes it. */
export function SwipeDeleteRow(props: Props) {
  const { action, children, onDelete, onOpenChange, onTap, open, rowKey } = props
  const tr = useTr()
  const drag = useRef<Drag>(undefined)
  const [offset, setOffset] = useState<number>()
  const rest = open ? -buttonWidth : 0
  const aboutId = useId()

  const rested = () => {
    drag.current = undefined
    setOffset(undefined)
  }
  const start = ({ touches }: TouchEvent) => {
    const touch = touches[0]
    if (!touch || touches.length > 1 || !onDelete) return rested()
    drag.current = { x: touch.clientX, y: touch.clientY }
  }
  const move = ({ touches }: TouchEvent) => {
    const touch = touches[0]
    const { current } = drag
    if (!current || !touch) return
    const dx = touch.clientX - current.x
    const isSideways = Math.abs(dx) >= lockDistance && Math.abs(dx) >= Math.abs(touch.clientY - current.y)
    if (current.offset === undefined && !isSideways) return
    current.offset = Math.min(0, Math.max(-buttonWidth, rest + dx))
    setOffset(current.offset)
  }
  const end = () => {
    const { offset: last } = drag.current ?? {}
    if (last !== undefined) onOpenChange(last < -buttonWidth / 2 ? rowKey : null)
    rested()
  }

  return (
    <div
      className={styles.row}
      data-open={open || undefined}
      data-dragged={offset !== undefined || undefined}
      onTouchStart={start}
      onTouchMove={move}
      onTouchEnd={end}
      onTouchCancel={rested}
    >
      <div className={styles.content} style={{ translate: `${offset ?? rest}px` }}>
        <button
          type="button"
          id={aboutId}
          className={styles.main}
          onClick={() => (open ? onOpenChange(null) : onTap())}
        >
          {children}
        </button>
        {action ??
          (onDelete && (
            <span className={styles.spare}>
              <IconButton
                icon="trash"
                size={18}
                tone="faint"
                label={tr('删除')}
                aria-describedby={aboutId}
                data-once
                onClick={onDelete}
              />
            </span>
          ))}
      </div>
      {onDelete && (
        <button
          type="button"
          className={styles.delete}
          tabIndex={open ? 0 : -1}
          aria-hidden={!open}
          aria-describedby={aboutId}
          data-once
          onClick={onDelete}
        >
          {tr('删除')}
        </button>
      )}
    </div>
  )
}
