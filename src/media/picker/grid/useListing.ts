import { useEffect } from 'react'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { usePicker } from '../screen/PickerContext.ts'
import type { RowSpan } from './GridRows.ts'
import type { GridScroll } from './GridScroll.ts'

interface Shown {
  session: MediaLibrarySession
  scroll: GridScroll
  /** The rows near the screen. */
  near: RowSpan
  cols: number
  /** How many rows the screen holds. */
  screenRows: number
  /** Of the thumbnails. */
  px: number
}

/** Keeps a listing filled around the screen, and tells the phone what is looked at. */
export function useListing({ session, scroll, near: { first, last }, cols, screenRows, px }: Shown) {
  const { thumbs, deps, trace } = usePicker()

  useEffect(() => {
    const fetchNext = () => session.ensure(first * cols, (last + 2 * screenRows) * cols)
    fetchNext()
    return session.subscribe(fetchNext)
  }, [session, first, last, cols, screenRows])

  useEffect(() => {
    const { sessionId, total } = session
    return scroll.onRest(() => {
      const { first, last } = scroll.snapshot()
      const range = { sessionId, start: first * cols, end: Math.min(total, last * cols), px }
      // Not every phone takes hints.
      thumbs.afterHold(() => void Promise.resolve(deps.plugin.cacheHint?.(range)).catch(() => {}))
    })
  }, [session, cols, px])

  useEffect(() => {
    const cells = Array.from({ length: Math.min(session.total, screenRows * cols) }, (_, at) => at)
    const isShown = (index: number) => {
      const item = session.itemAt(index)
      return item !== undefined && thumbs.isDone(item.id)
    }
    return thumbs.onFinished(() => {
      if (cells.every(isShown)) trace.showed(screenRows * cols)
    })
  }, [session, cols, screenRows])
}
