import { memo, type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import { useVisibleStretch } from '#ui/scroll/useVisibleStretch.ts'
import { drawnRows, type Part } from './drawnRows.ts'
import styles from './LongCards.module.css'

interface Props<Row> {
  parts: readonly Part<Row>[]
  keyOf: (row: Row) => string
  scroller: RefObject<HTMLElement | null>
  /** How high a row usually is: that counts until it was drawn. */
  usualHeight: (row: Row) => number
  /** What somebody is searching for, if this is what was found. */
  searched?: string
  render: (row: Row) => ReactNode
}

/** The list begins below other things, so that it has no more of the screen at first. */
const firstShare = 0.75
/** The stretch begins up to so many screens before the end of what is in sight. */
const sightAhead = 2
/** So long after a change of the search somebody may still be typing. */
const typingMs = 400

/** How high each row was when it was last drawn. */
class RowHeights {
  readonly #known = new Map<string, number>()

  of = (key: string) => this.#known.get(key)

  read(list: HTMLElement) {
    for (const row of list.querySelectorAll<HTMLElement>('[data-row]')) {
      if (row.offsetHeight) this.#known.set(row.dataset.row!, row.offsetHeight)
    }
  }
}

/** Cards with rows of any height. There can be thousands: only those in sight are drawn. */
export function LongCards<Row extends object>(props: Props<Row>) {
  const { parts, keyOf, scroller, usualHeight, searched = '', render } = props
  const list = useRef<HTMLDivElement>(null)
  // They are asked for when the view moves, and by then all that it leaves behind were read.
  const [heights] = useState(() => new RowHeights())
  const { top, bottom } = useVisibleStretch(scroller, list)
  const [settled, setSettled] = useState<string>()
  useEffect(() => {
    const settle = () => setSettled(searched)
    if (settled === undefined) return betweenKeys(settle)
    const timer = setTimeout(settle, typingMs)
    return () => clearTimeout(timer)
  }, [searched])
  useEffect(() => {
    const element = list.current!
    const sizes = new ResizeObserver(() => heights.read(element))
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [heights])
  // The rest follows as soon as what is in sight is on the screen.
  const end =
    settled === searched
      ? bottom
      : settled === undefined
        ? firstShare * window.innerHeight
        : Math.min(bottom, top + sightAhead * window.innerHeight)
  const drawn = drawnRows(parts, (row) => heights.of(keyOf(row)) ?? usualHeight(row), { top, bottom: end })
  return (
    <div ref={list}>
      {drawn.map(({ part, from, to, before, after }) => (
        <Section key={part.key} title={part.title}>
          <Card>
            <div style={{ paddingTop: before, paddingBottom: after }}>
              {part.rows.slice(from, to).map((row) => (
                <LongRow
                  key={keyOf(row)}
                  name={keyOf(row)}
                  row={row}
                  render={render as LongRowProps['render']}
                />
              ))}
            </div>
          </Card>
        </Section>
      ))}
    </div>
  )
}

interface LongRowProps {
  name: string
  row: object
  render: (row: object) => ReactNode
}

/** Drawn again only when its own record is another, or the way that rows are drawn. */
const LongRow = memo(({ name, row, render }: LongRowProps) => (
  <div data-row={name} className={styles.row}>
    <RowBoundary record={row}>{render(row)}</RowBoundary>
  </div>
))
