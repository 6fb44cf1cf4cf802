import { useEffect } from 'react'
import { useStore } from '#ui/useStore.ts'
import { useThread, useVisit } from '../ChatContext.ts'

/** Lets taps on messages choose them, for as long as it is mounted. */
export function SelectingInThread() {
  const { scroller, selection, selectToHere } = useVisit()
  const { rows } = useStore(useThread())
  useEffect(() => {
    selection.keepAmong(rows)
    selectToHere.look()
  }, [rows, selection, selectToHere])

  useEffect(() => {
    const thread = scroller.current
    if (!thread) return
    const ended = new AbortController()
    // Ahead of the message: what it opens with a tap stays closed.
    const tapped = (event: MouseEvent) => {
      const target = event.target instanceof Element ? event.target : undefined
      const row = target?.closest<HTMLElement>('[data-selectable="true"]')
      if (!row || target?.closest('[data-select-range]')) return
      event.preventDefault()
      event.stopPropagation()
      selection.toggle(Number(row.dataset.seq))
    }
    thread.addEventListener('click', tapped, { capture: true, signal: ended.signal })
    const unfollow = selectToHere.follow(thread)
    return () => {
      ended.abort()
      unfollow()
    }
  }, [scroller, selection, selectToHere])
  return null
}
