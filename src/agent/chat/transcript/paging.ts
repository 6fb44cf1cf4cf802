import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ArchiveView } from './ArchiveStore.ts'
import type { TranscriptView } from './TranscriptStore.ts'

type Messages = readonly Pick<SessionMessage, 'carried'>[]

const countReal = (messages: Messages) => messages.filter(({ carried }) => !carried).length

/** How many messages stand in front of the shown ones; those carried over are never drawn. */
export const olderRealMessageCount = (messages: Messages, shownCount: number) =>
  countReal(messages.slice(0, Math.max(0, messages.length - shownCount)))

/** Carried messages that aren't loaded yet. */
export const realMessageTotal = (messages: Messages, carriedTotal = 0) =>
  Math.max(0, carriedTotal - (messages.length - countReal(messages)))

/** Shows so many messages more, and with them the carried ones right before them. */
export function extendShownTail(messages: Messages, shownCount: number, more: number) {
  let count = Math.min(messages.length, Math.max(0, shownCount))
  const isNextCarried = () => messages[messages.length - count - 1]?.carried === true
  for (let added = 0; added < more && count < messages.length; count++) if (!isNextCarried()) added++
  while (count < messages.length && isNextCarried()) count++
  return count
}

/** What the user can still bring up: how many messages, and whether there is anything at all. */
export function earlierMessages(
  { messages, msgOffset, shownCount, record }: TranscriptView,
  { items, total }: ArchiveView,
): { count: number; hasMore: boolean } {
  const hidden = olderRealMessageCount(messages, shownCount)
  const notLoaded = Math.max(0, msgOffset - realMessageTotal(messages, record?.carriedTotal))
  const archived = Math.max(0, total - items.length)
  return { count: hidden + notLoaded + archived, hasMore: hidden > 0 || msgOffset > 0 || archived > 0 }
}

/** Messages that the list leaves out at one place. */
interface EarlierGap {
  /** The entry of the archive that follows it; none where the transcript does. */
  before?: number
  count: number
}

/** Where something is missing: at the beginning, and between what was loaded apart. */
export function earlierGaps(transcript: TranscriptView, archive: ArchiveView): EarlierGap[] {
  const { items, total } = archive
  const ends = [-1, ...items.map(({ index }) => index)]
  const withinArchive = items.map(({ index }, at) => ({ before: index, count: index - ends[at]! - 1 }))
  const { count, hasMore } = earlierMessages(transcript, { items: [], total: total - ends.at(-1)! - 1 })
  return [...withinArchive.filter((gap) => gap.count > 0), ...(hasMore ? [{ count }] : [])]
}
