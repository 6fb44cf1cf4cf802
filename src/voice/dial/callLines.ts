import type { DialTurn, OutboundDial } from '#shared/calls/dial.ts'
import { type CallLine, callCardTexts as texts } from './dialTexts.ts'

/** Who said or added a line. */
export function speakerOf({ role, by }: Pick<DialTurn, 'role' | 'by'>) {
  if (role === 'assistant') return texts.ai
  if (role === 'user') return texts.callee
  return by === 'assistant' ? texts.ownerByAssistant : texts.owner
}

const isAdded = ({ role }: DialTurn) => role === 'owner'

const linesOf = ({ turns }: OutboundDial, toLine: (turn: DialTurn) => Partial<CallLine>): CallLine[] =>
  turns.flatMap((turn) => {
    const text = turn.content.trim()
    const fate = isAdded(turn) && { delivered: turn.delivered === true }
    return text ? { speaker: speakerOf(turn), text, ...fate, ...toLine(turn) } : []
  })

/** What has been said so far. */
export const liveCallLines = (dial: OutboundDial) =>
  linesOf(dial, ({ interrupted, question }) => ({
    ...(interrupted && { interrupted }),
    ...(question && { question }),
  }))

/** The whole record of a call. Only one that was heard on the line tells who was cut off. */
export function dialTranscriptLines(dial: OutboundDial) {
  const isHeard = dial.turns.every(({ content, source }) => !content.trim() || source === 'played')
  return linesOf(dial, ({ interrupted }) => (isHeard && interrupted ? { interrupted } : {}))
}
