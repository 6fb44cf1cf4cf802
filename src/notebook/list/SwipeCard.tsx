/*
 * Draws a card whose actions can be reached in two ways. Touches go through CardSwipe, which turns
 * them into an offset kept in pull; the front slides by it and uncovers the buttons behind. A
 * mouse over the card or keyboard focus sets isAttended instead, which shows the same actions as
 * small tools at its end. While the card is open, those tools are hidden and a tap on the front
 * closes it.
 */
import { type FocusEvent, type ReactNode, type TouchEvent, useEffect, useRef, useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { CardSwipe, staysOpen } from './CardSwipe.ts'
import styles from './SwipeCard.module.css'

export interface CardAction {
  /**
   * Also the React key in both rows of buttons, so each action of a card needs its own icon.
   */
  icon: IconName
  label: string
  /** Where there is room for more words. */
  longLabel: string
  danger?: boolean
  run: () => void
}

interface Props {
  actions: readonly CardAction[]
  isCurrent: boolean
  onOpen: () => void
  /** With it a mouse can drag the card, and this is what it carries. */
  dragged?: string
  children: ReactNode
}

/** A row that slides aside under a finger, to uncover what can be done with it. A mouse finds that at its end. */
export function SwipeCard({ actions, isCurrent, onOpen, dragged, children }: Props) {
  const card = useRef<HTMLDivElement>(null)
  // How far the front can slide: two actions give 4 + 64 * 2 = 132 pixels.
  const width = 4 + 64 * actions.length
  // Made once and kept for the life of the card, since it carries a gesture from one touch event
  // to the next.
  const [swipe] = useState(() => new CardSwipe())
  // Undefined until the first sideways pull, and until then the buttons behind aren't rendered at
  // all.
  const [pull, setPull] = useState<{ offset: number; isHeld: boolean }>()
  const [isAttended, setAttended] = useState(false)
  // There may be fewer actions by now, such as when another device has locked the note.
  const offset = Math.max(-width, pull?.offset ?? 0)
  const isOpen = offset !== 0
  const close = () => setPull({ offset: 0, isHeld: false })

  // Listens only while the card is open, and in the capture phase, so that a touch elsewhere
  // closes it even if its target stops the event.
  useEffect(() => {
    if (!isOpen) return
    const touched = ({ target }: Event) => {
      if (!card.current!.contains(target as Node)) close()
    }
    document.addEventListener('touchstart', touched, { capture: true, passive: true })
    return () => document.removeEventListener('touchstart', touched, { capture: true })
  }, [isOpen])

  // Leaves the offset alone unless a sideways pull was under way; then the card snaps fully open
  // or shut.
  const settle = () => {
    if (swipe.end())
      setPull((last) => ({ offset: staysOpen(last?.offset ?? 0, width) ? -width : 0, isHeld: false }))
  }
  // Begins from the present offset, so an open card can be pushed back. A second finger ends the
  // pull.
  const start = ({ touches }: TouchEvent) => {
    const touch = touches[0]
    if (touch && touches.length === 1) swipe.start(touch.clientX, touch.clientY, offset)
    else settle()
  }
  // An undefined offset means that the card doesn't follow, as when the finger mostly moves up or
  // down.
  const move = ({ touches }: TouchEvent) => {
    const touch = touches[0]!
    const next = swipe.move(touch.clientX, touch.clientY, width)
    if (next !== undefined) setPull({ offset: next, isHeld: true })
  }
  // Focus from a tap doesn't count where the browser shows no focus ring for it.
  const focused = ({ target }: FocusEvent) => target.matches(':focus-visible') && setAttended(true)
  // Focus that moves to another button of the same card keeps the tools; relatedTarget is null
  // when it leaves the page, which hides them.
  const blurred = ({ relatedTarget }: FocusEvent) => {
    if (!card.current!.contains(relatedTarget)) setAttended(false)
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons do everything, it only shows them in time
    <div
      ref={card}
      className={styles.card}
      data-open={isOpen || undefined}
      data-held={pull?.isHeld || undefined}
      data-note={dragged}
      draggable={dragged !== undefined && isAttended}
      onTouchStart={start}
      onTouchMove={move}
      onTouchEnd={settle}
      onTouchCancel={settle}
      onPointerEnter={({ pointerType }) => pointerType === 'mouse' && setAttended(true)}
      onPointerLeave={() => setAttended(false)}
      onFocus={focused}
      onBlur={blurred}
    >
      {pull && (
        <div className={styles.actions} style={{ width }}>
          {actions.map(({ icon, label, danger, run }) => (
            <button
              key={icon}
              type="button"
              className={styles.action}
              data-danger={danger || undefined}
              data-once
              onClick={() => {
                close()
                run()
              }}
            >
              <Icon name={icon} size={20} full />
              {label}
            </button>
          ))}
        </div>
      )}
      <div className={styles.front} style={{ translate: `${offset}px` }}>
        <button
          type="button"
          className={styles.main}
          aria-current={isCurrent || undefined}
          onClick={isOpen ? close : onOpen}
        >
          {children}
        </button>
        {isAttended && !isOpen && (
          <div className={styles.tools}>
            {actions.map(({ icon, longLabel, run }) => (
              <IconButton
                key={icon}
                icon={icon}
                size={18}
                tone="dim"
                label={longLabel}
                data-once
                onClick={run}
              />
            ))}
          </div>
        )}
      </div>
    </div>
  )
}
