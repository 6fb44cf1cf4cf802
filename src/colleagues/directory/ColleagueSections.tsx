/*
 * Draws the directory's sections under heads that fold and unfold them, and leaves the look of a
 * row to `children`. The visible stretch of `scroller`, measured against the list, goes with the
 * folded keys into `drawnSections`, which answers which rows to draw. Folding is held in state and
 * written to `keyValue` at each toggle, so both must change together.
 */
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useVisibleStretch } from '#ui/scroll/useVisibleStretch.ts'
import styles from './ColleagueDirectory.module.css'
import { type DirectoryRow, type DirectorySection, drawnSections, rowHeight } from './sections.ts'

const closedKey = 'tovra:colleague-groups-closed'

interface Props {
  sections: readonly DirectorySection[]
  scroller: RefObject<HTMLElement | null>
  children: (row: DirectoryRow) => ReactNode
}

/** Which of them are folded stays so on this phone. Only rows in sight are drawn. */
export function ColleagueSections({ sections, scroller, children }: Props) {
  // Read once, at the first render. Nothing stored, or something that isn't a record, means that
  // every section starts open.
  const [closed, setClosed] = useState<Record<string, unknown>>(() => {
    const kept = parseJson(keyValue.get(closedKey) ?? '')
    return isRecord(kept) ? kept : {}
  })
  const list = useRef<HTMLDivElement>(null)
  const stretch = useVisibleStretch(scroller, list)
  // An opened section loses its key instead of getting `false`: `{a: true}` becomes `{}` after
  // toggling `a`, and `{a: true, b: true}` after toggling `b`. So only folded sections are stored.
  const toggle = (key: string) => {
    const { [key]: wasClosed, ...others } = closed
    const next = wasClosed ? others : { ...others, [key]: true }
    setClosed(next)
    keyValue.set(closedKey, JSON.stringify(next))
  }
  // The values come from storage and may be anything, so nothing but a real `true` counts as
  // folded.
  const isClosed = (key: string) => closed[key] === true
  return (
    <div ref={list}>
      {drawnSections(sections, isClosed, stretch).map(({ section, from, drawn, height }) => {
        // `height` keeps the room of all rows, drawn or not, so the scroll length stays put. The
        // empty block of `from` rows pushes the drawn ones down to their true place.
        const { key, label, rows } = section
        return (
          <section key={key}>
            <button
              type="button"
              className={styles.head}
              aria-expanded={!isClosed(key)}
              onClick={() => toggle(key)}
            >
              <Icon name={isClosed(key) ? 'chevronRight' : 'chevronDown'} size={14} />
              <bdi>{label}</bdi>
              <span>{rows.length}</span>
            </button>
            <div style={{ minHeight: height }}>
              <div style={{ height: from * rowHeight }} />
              {drawn.map(children)}
            </div>
          </section>
        )
      })}
    </div>
  )
}
