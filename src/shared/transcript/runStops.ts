/*
 * Finds out why a run ended early. A reason recorded on the message wins; without one, the role
 * decides which text openings are searched: the stop record in a user's message, the computer's
 * warnings in an assistant's.
 */
import { stopRecordOpening } from './envelopes/machineText.ts'
import { partsOf, partText, type TranscriptMessage } from './messages.ts'

/**
 * Serves as the type and as the check at run time: a recorded reason outside this list is ignored
 * and the text is searched.
 */
const stopReasons = [
  'user-stop',
  'disconnect',
  'repeated-turn',
  'repeated-failure',
  'repeated-result',
] as const

/** Why a run ended before its time: the user, the link, or a run that repeated itself. */
export type RunStopReason = (typeof stopReasons)[number]

type UserStopReason = Extract<RunStopReason, 'user-stop' | 'disconnect'>

/** How older transcripts say why the computer stopped a run. */
const hostStops: readonly { opening: string; rest?: RegExp; reason: RunStopReason }[] = [
  { opening: '⚠️ Stopped:', reason: 'repeated-turn' },
  { opening: '⚠️ 已中断:同一个调用(', rest: /\)连续失败了 \d+ 次,/, reason: 'repeated-failure' },
  { opening: '⚠️ 已中断:同一个调用(', rest: /\)连着做了 \d+ 次,/, reason: 'repeated-result' },
]

/**
 * Leading space is cut because the openings are compared from the first character.
 */
const textsOf = (message: TranscriptMessage) =>
  partsOf(message)
    .filter(({ type }) => type === 'text')
    .map((part) => partText(part).trimStart())

export function stopReasonOf(message: TranscriptMessage): RunStopReason | undefined {
  const recorded = stopReasons.find((reason) => reason === message.runStop?.reason)
  if (recorded) return recorded
  if (message.role === 'user') return userStopReasonOf(message)
  if (message.role !== 'assistant') return undefined
  for (const text of textsOf(message)) {
    // Two entries share an opening, so `rest` tells them apart by what follows it: `连续失败了 3 次,` is
    // a failure, `连着做了 3 次,` a result.
    const stop = hostStops.find(
      ({ opening, rest }) => text.startsWith(opening) && (!rest || rest.test(text.slice(opening.length))),
    )
    if (stop) return stop.reason
  }
  return undefined
}

export function userStopReasonOf(message: TranscriptMessage): UserStopReason | undefined {
  const reason = message.runStop?.reason
  if (reason === 'user-stop' || reason === 'disconnect') return reason
  const record = textsOf(message).find((text) => text.startsWith(stopRecordOpening))
  if (record === undefined) return undefined
  // A record that names both causes, or neither, counts as the user's stop.
  return !record.includes('用户手动停止') && record.includes('连接中断') ? 'disconnect' : 'user-stop'
}
