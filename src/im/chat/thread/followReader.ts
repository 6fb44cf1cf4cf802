/*
 * Ties the position and the drawn window of a visit to its scroller. It sets the first position,
 * then listens to three things: scrolling draws older messages, new rows let the window grow, and
 * a selection freezes the position. The scroller and the composer must be in the document before
 * the call.
 */
import { followThread } from '#ui/thread/followThread.ts'
import type { ChatVisit } from '../ChatVisit.ts'
import { RowPlaces } from './rowPlaces.ts'

/** So near the first drawn message more are drawn. */
const nearTopPx = 1200

/** Keeps the thread of a visit where its reader is; the answer ends it. */
export function followReader(visit: ChatVisit, content: HTMLElement) {
  const { messaging, position, selection } = visit
  const scroller = visit.scroller.current!
  const composer = scroller.parentElement!.querySelector<HTMLElement>('.im-composer')!
  const rows = new RowPlaces(scroller)
  const unfollow = followThread({ scroller, content, composer, rows }, position)
  const { highlighted } = visit.snapshot()
  if (highlighted) position.showRow(highlighted)
  else position.scrollToBottom()

  const handleThreadScroll = () => {
    // Without a height, as while hidden, nothing is in sight and the scroll position says nothing
    // about the reader.
    if (!scroller.clientHeight) return
    messaging.systemCards.noteVisibleBlocks(visit.conv, rows.inSight())
    const { rows: all } = visit.thread.snapshot()
    const canWiden = visit.window.hasOpened && visit.window.startIn(all) > 0
    if (canWiden && scroller.scrollTop < nearTopPx) visit.window.widen(all)
  }
  scroller.addEventListener('scroll', handleThreadScroll, { passive: true })

  const { thread } = visit
  let { rows: known } = thread.snapshot()
  const unhear = thread.subscribe(() => {
    const before = known
    known = thread.snapshot().rows
    // Whoever reads further up or holds the thread keeps the window as it is.
    if (position.isFollowing && !position.isHeld) visit.window.grown(before, known)
  })

  let { anchor } = selection.snapshot()
  // Thawing takes the anchor from before this change, so the new one is stored only at the end.
  const unselect = selection.subscribe(() => {
    const { anchor: next, seqs } = selection.snapshot()
    if (seqs && !position.isFrozen) position.freeze(next)
    if (!seqs && position.isFrozen) position.thaw(anchor)
    anchor = next
  })
  return () => {
    scroller.removeEventListener('scroll', handleThreadScroll)
    unhear()
    unselect()
    unfollow()
  }
}
