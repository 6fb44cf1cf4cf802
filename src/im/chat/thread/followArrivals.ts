import { tr } from '#i18n/locale.ts'
import { sameAccount } from '#shared/account/names.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { fileMessagePreview } from '#shared/im/previews.ts'
import { counted } from '#shared/text/translate.ts'
import { announce } from '#ui/announce.ts'
import type { ChatVisit } from '../ChatVisit.ts'

/** More at once, or faster, aren't worth a movement each. */
const mostShown = 3
const mostTold = 3
const pauseMs = 500
const settledMs = 320

/** How far the relay's messages go; those that it lacks have no place yet. */
const newestOf = (rows: readonly ImMessage[]) => rows.findLast(({ seq }) => seq > 0)?.seq

/** Shows what has come in at the end of an open chat; the answer ends it. */
export function followArrivals(visit: ChatVisit) {
  const { isOpen, messaging, position, scroller, window: drawn } = visit
  const { me } = messaging.signIn
  const all = () => visit.thread.snapshot().rows
  let known = all().at(-1)
  let seen = visit.thread.snapshot().isInPast ? undefined : newestOf(all())
  let movedAt = performance.now()
  let settling = 0

  const rowOf = ({ seq }: ImMessage) => scroller.current?.querySelector<HTMLElement>(`[data-seq="${seq}"]`)

  const slideIn = (message: ImMessage) => {
    const row = rowOf(message)
    const from = { opacity: 0.78, transform: 'translateY(5px)' }
    row?.animate([from, {}], { duration: 160, easing: 'ease-out' })
    position.glideToEnd()
    clearTimeout(settling)
    settling = window.setTimeout(() => {
      if (!position.isFollowing || position.isHeld) return
      drawn.trim(all())
      position.scrollToBottom()
    }, settledMs)
  }

  /** Reads out what others have written since the last look; of a lot, how much it is and the last. */
  const tell = (rows: readonly ImMessage[]) => {
    const before = seen
    const newest = newestOf(rows)
    if (newest === undefined || newest <= (before ?? 0)) return
    seen = newest
    if (before === undefined || !isOpen()) return
    const news = rows.filter(({ seq, sender }) => seq > before && !sameAccount(sender, me))
    const isLot = news.length > mostTold
    const told = news.slice(isLot ? -1 : 0).map((message) => {
      // biome-ignore lint/performance/useDomNodeTextContent: a name and a text are read apart
      const words = rowOf(message)?.innerText ?? tr('新消息')
      // A picture or a recording has none.
      return message.type === 'file' ? `${words}\n${fileMessagePreview(message, tr)}`.trim() : words
    })
    if (isLot) told.unshift(counted(news.length, tr('条新消息')))
    if (told.length > 0) announce(told.join('\n'))
  }

  /** After the rows were drawn. */
  const arrived = (rows: readonly ImMessage[]) => {
    const before = known
    const last = rows.at(-1)
    known = last
    if (!visit.thread.snapshot().isInPast) tell(rows)
    if (!last || !isOpen() || last.id === before?.id) return
    if (last.local === 'sending' && !position.isFrozen) return position.scrollToBottom()
    if (!position.isFollowing || position.isHeld) return
    const now = performance.now()
    const isCalm = now - movedAt > pauseMs
    movedAt = now
    const isLive =
      before !== undefined && last.seq > before.seq && all().at(-1)!.seq - before.seq <= mostShown
    const isStill = document.hidden || matchMedia('(prefers-reduced-motion: reduce)').matches
    if (isLive && isCalm && !isStill && !sameAccount(last.sender, me)) slideIn(last)
    else drawn.trim(rows)
  }
  return { arrived, end: () => clearTimeout(settling) }
}
