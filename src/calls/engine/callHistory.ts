import type { BriefingTurn } from '#shared/calls/briefing.ts'
import { countCodePoints, cutToUnits } from '#shared/text/codePoints.ts'
import { isBlank, oneLine } from '#shared/text/whitespace.ts'
import { callMarkerKind } from '#shared/transcript/callMarkers.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import { callRecordSummary } from './callRecordSummary.ts'

/** One turn of the conversation before a call, as the speech model gets it. */
export type CallHistoryItem = BriefingTurn

const pairsFromChat = 8
const messageUnits = 220
const recordChars = 400
/** All texts of a history together. */
export const callHistoryChars = 3600

type ChatMessage = Pick<SessionMessage, 'role' | 'content' | 'callDigest'>

/** What the assistant and the user wrote last, for a call whose computer can't tell it. */
export async function callHistoryFromChat(messages: readonly ChatMessage[]): Promise<CallHistoryItem[]> {
  const turns: { role: CallHistoryItem['role']; message: ChatMessage }[] = []
  for (const message of messages) {
    const { role } = message
    if (role === 'tool' || isBlank(visibleText(message))) continue
    if (turns.at(-1)?.role === role) turns.pop()
    turns.push({ role, message })
  }
  if (turns.at(-1)?.role === 'user') turns.pop()
  const latest = turns.slice(-2 * pairsFromChat)
  if (latest[0]?.role === 'assistant') latest.shift()
  const items = latest.map(async ({ role, message }) => ({ role, text: await textOf(message) }))
  return trimHistoryPairs(await Promise.all(items), callHistoryChars)
}

async function textOf(message: ChatMessage): Promise<string> {
  const text = visibleText(message)
  if (callMarkerKind(text) === 'record') return callRecordSummary(message, recordChars)
  const line = oneLine(text)
  return line.length > messageUnits ? `${cutToUnits(line, messageUnits)}…` : line
}

/** Leaves out the oldest pairs until the rest is short enough; the latest one always stays. */
export function trimHistoryPairs(items: readonly CallHistoryItem[], limit: number): CallHistoryItem[] {
  const lengths = items.map(({ text }) => countCodePoints(text))
  let total = lengths.reduce((sum, length) => sum + length, 0)
  let start = 0
  while (total > limit && items.length - start > 2) {
    total -= lengths[start]! + lengths[start + 1]!
    start += 2
  }
  return items.slice(start)
}

/** How long an item of a computer's history may be. A call's record has a first line and a summary. */
export const historyItemLimit = (text: string) =>
  callMarkerKind(text) === 'record' ? 64 + 4 + recordChars : messageUnits + 1
