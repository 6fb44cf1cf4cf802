/*
 * Shows a listing of any length as a scrolling grid in which only some rows are in the page. The
 * measured width gives the metrics, and these, with the row count and scroll position, go to
 * `GridScroll`, which decides which rows exist and when thumbnails load. Scroll events feed it
 * between layouts, and its stores make this component draw again. The cells' container has the
 * full height of all rows, so the scrollbar fits the whole listing.
 */
import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { systemClock } from '#platform/clock.ts'
import { useStore } from '#ui/useStore.ts'
import { useStageSize } from '../../viewer/frame/useStageSize.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { thumbPixels } from '../library/mediaUrls.ts'
import { libraryErrorText } from '../options/texts.ts'
import { usePicker } from '../screen/PickerContext.ts'
import { GridRow } from './GridRow.tsx'
import { GridScroll } from './GridScroll.ts'
import { gridMetrics, keptTop } from './gridMath.ts'
import styles from './PickerGrid.module.css'
import { useListing } from './useListing.ts'

interface Props {
  session: MediaLibrarySession
  /** How many items it has at its top that the one before it had not. */
  inserted: number
  /** The last cell lets the user choose more items. */
  limited: boolean
  /** Stands above the cells and scrolls with them. */
  children?: ReactNode
}

/** The thumbnails of a listing, however long it is: only those near the screen exist. */
export function PickerGrid({ session, inserted, limited, children }: Props) {
  const { thumbs, trace } = usePicker()
  const area = useRef<HTMLDivElement>(null)
  const head = useRef<HTMLDivElement>(null)
  // The initializer runs once per mounted grid, so the scroll state outlives changes of session
  // and width.
  const [scroll] = useState(() => new GridScroll(thumbs, trace, systemClock))
  const near = useStore(scroll)
  const rows = useStore(scroll.rows)
  const lastError = useStore(session, () => session.lastError)
  const { width, height } = useStageSize(area)
  const { height: above } = useStageSize(head)
  const metrics = gridMetrics(width)
  const { cols, cell, rowH } = metrics
  // The tile for adding more takes a place of its own: 12 items in 4 columns fill 3 rows, but need
  // 4 when access is limited.
  const count = Math.ceil((session.total + (limited ? 1 : 0)) / cols)
  const px = thumbPixels(cell, devicePixelRatio)

  // Runs before the browser paints, so a new width doesn't show the old position first.
  useLayoutEffect(() => {
    const page = area.current!
    const before = scroll.metrics
    const top = page.scrollTop
    // Metrics start from a width of 0, so the first real layout has no position to convert.
    if (before.width && before.width !== width) page.scrollTop = keptTop({ top, above }, before, metrics)
    // The position is read again, as the line above may have moved it and the browser limits it to
    // what can be scrolled.
    scroll.lay(metrics, count, { top: page.scrollTop, height, above })
  }, [width, height, above, count])

  useLayoutEffect(() => {
    const page = area.current!
    // Items added at the top push the rest down; moving the position along keeps the same pictures
    // in view.
    if (inserted) page.scrollTop = keptTop({ top: page.scrollTop, above }, metrics, metrics, inserted)
  }, [session])

  useLayoutEffect(() => {
    // The first item of a row stands for all of it. The function holds `session` and `cols`, so it
    // is replaced when either changes.
    scroll.rows.hasPictures = (row) => {
      const item = session.itemAt(row * cols)
      return item !== undefined && thumbs.isLoaded(item.id)
    }
  }, [session, cols])

  // `scroll.end` is returned, not called: it is the cleanup that stops the timer and pending frame
  // on unmount.
  useEffect(() => scroll.end, [scroll])
  // At least 1, even while the height is still measured as 0.
  const screenRows = Math.max(1, Math.ceil(height / rowH))
  useListing({ session, scroll, near, cols, screenRows, px })

  return (
    <div
      ref={area}
      className={styles.area}
      onScroll={({ currentTarget, timeStamp }) => scroll.scrolled(currentTarget.scrollTop, timeStamp)}
    >
      <div ref={head} className={styles.head}>
        {children}
      </div>
      <div
        className={styles.cells}
        style={{ height: count * rowH, '--cols': cols, '--row': `${rowH}px` } as CSSProperties}
      >
        {rows.map((row) => (
          <GridRow key={row} {...{ session, row, cols, cell, px, limited }} />
        ))}
      </div>
      <p className={styles.foot} role="status">
        {lastError && libraryErrorText(lastError)}
      </p>
    </div>
  )
}
