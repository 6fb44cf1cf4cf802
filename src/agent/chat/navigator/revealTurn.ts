import type { ThreadPosition } from '#ui/thread/ThreadPosition.ts'
import { archiveIndexOf } from './turns.ts'

/** The list draws what was loaded within some frames; what isn't there by then isn't drawn at all. */
const mostFrames = 300
const flashMs = 1700
/** Of the thread's height: a message that is higher begins at its top. */
const tallShare = 0.6

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/** Scrolls to a turn as soon as it is drawn, and lets it light up. */
export async function revealTurn(scroller: HTMLElement, value: number, position: ThreadPosition) {
  const row = await drawnRow(scroller, value)
  if (!row) return
  position.leaveEnd()
  const isTall = row.offsetHeight > scroller.clientHeight * tallShare
  row.scrollIntoView({ block: isTall ? 'start' : 'center' })
  row.animate(
    { boxShadow: ['0 0 0 8px var(--accent-soft)', '0 0 0 8px transparent'] },
    { duration: flashMs, easing: 'ease-in' },
  )
}

async function drawnRow(scroller: HTMLElement, value: number) {
  const archived = archiveIndexOf(value)
  const name = archived === undefined ? `[data-mi="${value}"]` : `[data-archive-idx="${archived}"]`
  for (let frame = 0; frame < mostFrames && scroller.isConnected; frame++) {
    await nextFrame()
    const row = scroller.querySelector<HTMLElement>(name)
    if (row) return row
    // Once the rows around it are there, it has none of its own.
    const later = frame > 1 && archived === undefined && rowAfter(scroller, value)
    if (later) return later
  }
  return undefined
}

/** The first row behind a place, if those before it are drawn too. */
function rowAfter(scroller: HTMLElement, value: number) {
  const rows = [...scroller.querySelectorAll<HTMLElement>('[data-mi]')]
  const next = rows.findIndex((row) => Number(row.dataset.mi) > value)
  return next > 0 ? rows[next] : undefined
}
