import { type KeyboardEvent, useEffectEvent, useId, useLayoutEffect, useRef, useState } from 'react'
import { prefersReducedMotion } from '../motion.ts'
import type { WheelRow } from './dates.ts'
import styles from './wheels.module.css'

const wheelRowHeight = 38
const restAfter = 90
const roomAtEnds = 2 * wheelRowHeight

/** Rows drawn on either side of the middle one: further than a flick goes. */
const drawnAround = 60

interface Props {
  items: readonly WheelRow[]
  index: number
  onPick: (index: number) => void
  /** Names the column for assistive technology. */
  label: string
  wide?: boolean
}

/** Rows in sight on either side of the band: whatever is read out beyond them would scroll there, and so be picked. */
const readAround = 2

/** Rows that are flicked until one rests in the band. The scroll offset says which, so all count in height. */
export function WheelColumn({ items, index, onPick, label, wide }: Props) {
  const id = useId()
  const column = useRef<HTMLDivElement>(null)
  const placed = useRef<number>(undefined)
  const glidingTo = useRef<number>(undefined)
  const [middle, setMiddle] = useState(index)
  const first = Math.max(0, middle - drawnAround)
  const drawn = items.slice(first, middle + drawnAround + 1)

  const within = (row: number) => Math.min(Math.max(row, 0), items.length - 1)
  const rowInBand = () => within(Math.round(column.current!.scrollTop / wheelRowHeight))

  const follow = useEffectEvent(() => {
    const row = rowInBand()
    if (Math.abs(row - middle) > drawnAround / 2) setMiddle(row)
  })
  const rest = useEffectEvent(() => {
    glidingTo.current = undefined
    const row = rowInBand()
    // Out of sight it may have lost its place.
    if (row !== index && column.current!.clientHeight > 0) onPick(row)
  })
  /** Whoever goes on to a button while the column still turns means the row that is in the band by then. */
  const pressed = useEffectEvent(() => {
    if (glidingTo.current === undefined) rest()
  })

  // A passive effect would still listen for a moment after the column has gone.
  useLayoutEffect(() => {
    const scroller = column.current!
    let timer: ReturnType<typeof setTimeout>
    const scrolled = () => {
      follow()
      clearTimeout(timer)
      timer = setTimeout(() => rest(), restAfter)
    }
    const hear = () => pressed()
    scroller.addEventListener('scroll', scrolled, { passive: true })
    document.addEventListener('pointerdown', hear, { capture: true, passive: true })
    return () => {
      clearTimeout(timer)
      scroller.removeEventListener('scroll', scrolled)
      document.removeEventListener('pointerdown', hear, { capture: true })
    }
  }, [])

  useLayoutEffect(() => {
    if (placed.current === index) return
    // Snapping goes to drawn rows only, so they come before the scrolling.
    if (Math.abs(index - middle) > drawnAround) return setMiddle(index)
    placed.current = index
    if (rowInBand() !== index && glidingTo.current !== index) {
      column.current!.scrollTop = index * wheelRowHeight
    }
  }, [index, middle])

  const tap = (row: number) => {
    glidingTo.current = row
    onPick(row)
    column.current?.scrollTo({
      top: row * wheelRowHeight,
      behavior: prefersReducedMotion() ? 'instant' : 'smooth',
    })
  }

  const press = (event: KeyboardEvent) => {
    const steps: Record<string, number> = { ArrowUp: -1, ArrowDown: 1, PageUp: -5, PageDown: 5 }
    const ends: Record<string, number> = { Home: 0, End: items.length - 1 }
    const row = ends[event.key] ?? index + (steps[event.key] ?? Number.NaN)
    if (Number.isNaN(row)) return
    event.preventDefault()
    onPick(within(row))
  }

  return (
    <div
      ref={column}
      role="listbox"
      aria-label={label}
      aria-activedescendant={`${id}${index}`}
      tabIndex={0}
      className={styles.column}
      data-wide={wide || undefined}
      onKeyDown={press}
    >
      <div
        role="presentation"
        style={{
          paddingTop: roomAtEnds + first * wheelRowHeight,
          paddingBottom: roomAtEnds + (items.length - first - drawn.length) * wheelRowHeight,
        }}
      >
        {drawn.map((item, offset) => {
          const row = first + offset
          return (
            <button
              key={item.key}
              id={`${id}${row}`}
              type="button"
              role="option"
              aria-selected={row === index}
              aria-hidden={Math.abs(row - index) > readAround || undefined}
              aria-posinset={row + 1}
              aria-setsize={items.length}
              tabIndex={-1}
              className={styles.row}
              onClick={() => tap(row)}
            >
              {item.label}
            </button>
          )
        })}
      </div>
    </div>
  )
}
