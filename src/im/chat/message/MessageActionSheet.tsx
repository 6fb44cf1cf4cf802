/*
 * Frames the actions for a message as a modal dialog with two pages, the second of which holds
 * `children`. With `beside` the sheet is measured and placed at that point; without it there is a
 * grip, and `usePullDown` supplies both the grip's handlers and the offset by which the sheet
 * follows the finger. Turning a page changes `isMore`, which also places the sheet anew and moves
 * the focus.
 */
import { type PointerEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { currentView } from '#ui/kit/Menu.tsx'
import { placeMenu } from '#ui/kit/placeMenu.ts'
import { SheetBackdrop } from '#ui/sheets/SheetBackdrop.tsx'
import styles from './MessageActionSheet.module.css'

interface Props {
  /** The message itself, in short. */
  context: ReactNode
  reactions: ReactNode
  primary: ReactNode
  secondary: ReactNode
  /** What stands on the second page. */
  children: ReactNode
  /** Where the mouse or the keys have asked for it; for a finger it lies at the bottom. */
  beside?: { x: number; y: number } | undefined
  onClose: () => void
}

/**
 * Pixels: the sheet follows the finger for at most 180, and letting go closes it only beyond 56.
 */
const furthestPull = 180
const enoughPull = 56

/** What can be done with a message. It is pulled down to close it. */
export function MessageActionSheet(props: Props) {
  const { beside, context, reactions, primary, secondary, children, onClose } = props
  const tr = useTr()
  const [isMore, setIsMore] = useState(false)
  // One ref serves the turning button of both pages, as only one of them is mounted at a time.
  const turn = useRef<HTMLButtonElement>(null)
  const sheet = useRef<HTMLDivElement>(null)
  // A layout effect, so the sheet is measured and moved before the browser paints it. It runs
  // again with `isMore` because the two pages can differ in height.
  useLayoutEffect(() => {
    if (!beside || !sheet.current) return
    const { offsetHeight: height, offsetWidth: width, style } = sheet.current
    const { x, y } = beside
    const { left, top } = placeMenu(
      // Where there is no room below, it moves up only as far as it must.
      { left: x, right: x + width, top: Number.POSITIVE_INFINITY, bottom: y },
      { height, width },
      currentView(),
    )
    style.left = `${left}px`
    style.top = `${top}px`
  }, [beside, isMore])
  const { pull, ...grip } = usePullDown(onClose)
  const show = (more: boolean) => {
    setIsMore(more)
    // The other page's button isn't mounted until React has rendered, so the focus waits for the
    // next frame. The sheet may be gone by then, hence the `?.`.
    requestAnimationFrame(() => turn.current?.focus({ preventScroll: true }))
  }
  // Going back from the second page leads to the first; only from there does it close the sheet.
  return (
    <SheetBackdrop close={onClose} back={() => (isMore ? show(false) : onClose())}>
      <div
        ref={sheet}
        role="dialog"
        aria-modal="true"
        aria-label={tr('消息操作')}
        tabIndex={-1}
        className={styles.sheet}
        data-beside={beside !== undefined || undefined}
        style={pull ? { transform: `translateY(${pull}px)` } : undefined}
      >
        {!beside && <div className={styles.grip} {...grip} />}
        {isMore ? (
          // Each page begins at its top.
          <div key="more" className={styles.list}>
            <button ref={turn} type="button" className={styles.back} onClick={() => show(false)}>
              <Icon name="chevronLeft" size={16} />
              {tr('返回')}
            </button>
            {children}
          </div>
        ) : (
          <div className={styles.page}>
            {context}
            {reactions}
            <div className={styles.primary}>{primary}</div>
            <div className={styles.list}>
              {secondary}
              <button ref={turn} type="button" className={styles.row} onClick={() => show(true)}>
                <Icon name="dots" size={18} full />
                <span className={styles.label}>{tr('更多')}</span>
                <Icon name="chevronRight" size={16} />
              </button>
            </div>
          </div>
        )}
      </div>
    </SheetBackdrop>
  )
}

/** How far the grip is pulled down; let go far enough it closes. */
function usePullDown(onClose: () => void) {
  const [pull, setPull] = useState(0)
  const start = useRef<{ id: number; x: number; y: number }>(undefined)
  // Needs `start` to be set, so callers ask `isHeld` first. Sideways movement counts in both
  // directions, while `dy` is negative when the finger goes up.
  const moved = ({ clientX, clientY }: PointerEvent) => ({
    dx: Math.abs(clientX - start.current!.x),
    dy: clientY - start.current!.y,
  })
  // False as well while nothing is held, since undefined equals no pointer id.
  const isHeld = ({ pointerId }: PointerEvent) => start.current?.id === pointerId
  const drop = () => {
    start.current = undefined
    setPull(0)
  }
  return {
    pull,
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // Further fingers and the other mouse buttons don't begin a pull.
      if (!event.isPrimary || event.button !== 0) return
      capturePointer(event)
      start.current = { id: event.pointerId, x: event.clientX, y: event.clientY }
    },
    onPointerMove(event: PointerEvent) {
      if (!isHeld(event)) return
      const { dx, dy } = moved(event)
      // Mostly sideways or upward movement leaves the sheet in place. With `dx` 20 and `dy` 200 it
      // moves by 180; with `dx` 30 and `dy` 25 it stays at 0.
      setPull(dy > dx ? Math.min(furthestPull, Math.max(0, dy)) : 0)
    },
    onPointerUp(event: PointerEvent) {
      if (!isHeld(event)) return
      // Measured before `drop`, which clears the start that `moved` reads.
      const { dx, dy } = moved(event)
      drop()
      // Closing asks for a steeper pull than following does. A `dy` of 60 closes with a `dx` of 40
      // (60 > 48) but not with 55 (60 < 66); then the sheet just returns to its place.
      if (dy > enoughPull && dy > 1.2 * dx) onClose()
    },
    onPointerCancel: drop,
    onLostPointerCapture: drop,
  }
}
