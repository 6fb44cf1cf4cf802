import type { Translate } from '#shared/text/translate.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { isHiddenTextPart } from '#shared/transcript/envelopes/machineText.ts'
import { transcriptPreviewText } from '#shared/transcript/previews.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { type TurnWords, toldTurn, turnWords } from '#shared/transcript/turnWords.ts'
import {
  isBackgroundOnlyUserMessage,
  isCarriedMessage,
  userVisibleTexts,
} from '#shared/transcript/userTurns.ts'
import type { ArchiveItem } from '../model.ts'

/** Something that the user said, as the navigator lists it. */
export interface NavigatorTurn {
  /** Its place in the transcript; turns of the archive stand before all of these. */
  i: number
  /** One line; empty for pictures and files alone. */
  preview: string
  /** What a call's report tells of, before that. */
  about?: string
}

const archiveTurnBase = -1_000_000_000

export const archiveTurnValue = (archiveIndex: number) => archiveTurnBase + archiveIndex
export const archiveIndexOf = (value: number) => (value < 0 ? value - archiveTurnBase : undefined)

const longest = 30
const head = 22
const tail = 10

/** The user's own turns, by their places in the list. */
export const navigableUserTurns = (messages: readonly SessionMessage[]): NavigatorTurn[] =>
  messages.flatMap((message, i) => (isOwnTurn(message) ? { i, ...previewOf(message) } : []))

const isOwnTurn = (message: SessionMessage) =>
  message.role === 'user' &&
  !isCarriedMessage(message) &&
  !isBackgroundOnlyUserMessage(message) &&
  message.content.some((part) =>
    part.type === 'text' ? !isHiddenTextPart(part) : part.type !== 'image' || !part.hidden,
  )

type Preview = Omit<NavigatorTurn, 'i'>
const previews = new WeakMap<SessionMessage, Preview>()

/** Reads each message once, however often the outline is drawn. */
function previewOf(message: SessionMessage): Preview {
  const known = previews.get(message) ?? readPreview(message)
  previews.set(message, known)
  return known
}

function readPreview(message: SessionMessage): Preview {
  const { text, ...about }: TurnWords = turnWords(
    userVisibleTexts(message).join('\n'),
    message.id,
    transcriptPreviewText,
  )
  const line = oneLine(text)
  const characters = [...line]
  const isShort = characters.length <= longest
  const preview = isShort
    ? line
    : `${characters.slice(0, head).join('')} … ${characters.slice(-tail).join('')}`
  return { preview, ...about }
}

/** The turn in the user's language. */
export function turnLine({ about, preview }: NavigatorTurn, tr: Translate) {
  return toldTurn({ about, text: preview }, tr) || tr('（图片/附件）')
}

export function archivedTurn(item: ArchiveItem): NavigatorTurn[] {
  const { index, id = '', role, kind, text, content = [{ type: 'text' as const, text }] } = item
  if (role !== 'user' || kind) return []
  const [turn] = navigableUserTurns([{ id, role, content: [...content] }])
  return turn ? [{ ...turn, i: archiveTurnValue(index) }] : []
}

/** One list in order; of two turns at one place the later list's counts. */
export function mergeTurns(...lists: (readonly NavigatorTurn[])[]): NavigatorTurn[] {
  const byPlace = new Map(lists.flat().map((turn) => [turn.i, turn]))
  return [...byPlace.values()].sort((a, b) => a.i - b.i)
}

const navigatorMinTurns = 4

/** A short conversation needs no navigator, unless there is more of it than the phone knows. */
export const shouldShowNavigator = (turns: readonly NavigatorTurn[], hasEarlier: boolean) =>
  turns.length >= (hasEarlier ? 1 : navigatorMinTurns)
