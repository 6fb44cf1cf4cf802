import { tr } from '#i18n/locale.ts'
import { sameAccount } from '#shared/account/names.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { fileMessagePreview } from '#shared/im/previews.ts'
import { counted } from '#shared/text/translate.ts'
import { announce } from '#ui/announce.ts'
import type { ChatVisit } from '../ChatVisit.ts'

/** More at once, or faster, aren't worth a movement each. */
const mostShown = 3
const mostTold = 3
/** So long a message is being read out; what comes meanwhile is told together. */
const tellingMs = 4000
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
  let toldAt = Number.NEGATIVE_INFINITY
  let telling = 0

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

  /** The words, and in a group who wrote them; marks and times are there to be read. */
  const wordsOf = (message: ImMessage) => {
    const row = rowOf(message)
    const bubble = row?.querySelector<HTMLElement>('[data-bubble]')
    // biome-ignore lint/performance/useDomNodeTextContent: its lines are read apart
    const words = (bubble ?? row)?.innerText ?? tr('新消息')
    const writer = isGroupChat(visit.conv) && bubble?.ariaLabel
    // A picture or a recording has none.
    const file = message.type === 'file' && fileMessagePreview(message, tr)
    return [writer, words, file].filter(Boolean).join('\n')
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
    const told = news.slice(isLot ? -1 : 0).map(wordsOf)
    if (isLot) told.unshift(counted(news.length, tr('条新消息')))
    if (told.length === 0) return
    toldAt = performance.now()
    announce(told.join('\n'))
  }

  const tellInTurn = (rows: readonly ImMessage[]) => {
    clearTimeout(telling)
    if (visit.thread.snapshot().isInPast) return
    const restMs = toldAt + tellingMs - performance.now()
    if (restMs > 0) telling = window.setTimeout(() => tellInTurn(rows), restMs)
    else tell(rows)
  }

  /** After the rows were drawn. */
  const arrived = (rows: readonly ImMessage[]) => {
    const before = known
    const last = rows.at(-1)
    known = last
    tellInTurn(rows)
    if (!last || !isOpen() || last.id === before?.id) return
    if (last.local === 'sending' && !position.isFrozen) return position.scrollToBottom()
    if (!position.isFollowing) return
    position.releaseRow()
    if (position.isHeld) return
    const now = performance.now()
    const isCalm = now - movedAt > pauseMs
    movedAt = now
    const isLive =
      before !== undefined && last.seq > before.seq && all().at(-1)!.seq - before.seq <= mostShown
    const isStill = document.hidden || matchMedia('(prefers-reduced-motion: reduce)').matches
    if (isLive && isCalm && !isStill && !sameAccount(last.sender, me)) slideIn(last)
    else drawn.trim(rows)
  }
  const end = () => {
    clearTimeout(settling)
    clearTimeout(telling)
  }
  return { arrived, end }
}
