import type { CallQuestionReport, CallResultReport } from '#shared/calls/callReports.ts'
import type { Translate } from '#shared/text/translate.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { isHiddenTextPart } from '#shared/transcript/envelopes/machineText.ts'
import { machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'
import { transcriptPreviewText } from '#shared/transcript/previews.ts'
import { type SessionMessage, visibleText } from '#shared/transcript/sessionMessages.ts'
import { isBackgroundOnlyUserMessage, isCarriedMessage } from '#shared/transcript/userTurns.ts'
import type { ArchiveItem } from '../model.ts'

/** Something that the user said, as the navigator lists it. */
export interface NavigatorTurn {
  /** Its place in the transcript; turns of the archive stand before all of these. */
  i: number
  /** One line. */
  preview: string
}

const archiveTurnBase = -1_000_000_000

export const archiveTurnValue = (archiveIndex: number) => archiveTurnBase + archiveIndex
export const archiveIndexOf = (value: number) => (value < 0 ? value - archiveTurnBase : undefined)

const longest = 30
const head = 22
const tail = 10

/** The user's own turns, by their places in the list. */
export const navigableUserTurns = (messages: readonly SessionMessage[], tr: Translate): NavigatorTurn[] =>
  messages.flatMap((message, i) => (isOwnTurn(message) ? { i, preview: previewOf(message, tr) } : []))

const isOwnTurn = (message: SessionMessage) =>
  message.role === 'user' &&
  !isCarriedMessage(message) &&
  !isBackgroundOnlyUserMessage(message) &&
  message.content.some((part) =>
    part.type === 'text' ? !isHiddenTextPart(part) : part.type !== 'image' || !part.hidden,
  )

function previewOf(message: SessionMessage, tr: Translate) {
  const line = oneLine(wordsOf(message, tr))
  if (!line) return tr('（图片/附件）')
  const characters = [...line]
  if (characters.length <= longest) return line
  return `${characters.slice(0, head).join('')} … ${characters.slice(-tail).join('')}`
}

const words = new WeakMap<SessionMessage, string>()

/** Reads each message once, however often the outline is drawn. */
function wordsOf(message: SessionMessage, tr: Translate): string {
  const known = words.get(message) ?? readWords(message, tr)
  words.set(message, known)
  return known
}

function readWords(message: SessionMessage, tr: Translate): string {
  const text = visibleText(message)
  const turn = machineTurnOf(text, message.id)
  const about = (what: string, { calleeName, number }: CallResultReport | CallQuestionReport) =>
    `${tr(what)} · ${calleeName || number}`
  switch (turn?.kind) {
    case 'call-result':
      return about('通话结果', turn.report)
    case 'call-question':
      return about('电话里对方在问', turn.report)
    case 'letter': {
      const { from, to, body } = { to: undefined, ...turn.letter }
      return [from || to, body].filter(Boolean).join(': ')
    }
    default:
      return transcriptPreviewText(text, message.id)
  }
}

export function archivedTurn(item: ArchiveItem, tr: Translate): NavigatorTurn[] {
  const { index, id = '', role, kind, text, content = [{ type: 'text' as const, text }] } = item
  if (role !== 'user' || kind) return []
  const [turn] = navigableUserTurns([{ id, role, content: [...content] }], tr)
  return turn ? [{ i: archiveTurnValue(index), preview: turn.preview }] : []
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
