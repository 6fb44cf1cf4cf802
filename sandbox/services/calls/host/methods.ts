/*
 * Answers what a computer is asked about a call: leases that protect it, a briefing, the folder
 * for recordings, the record itself, and taking back a delivered task. Requests pass through
 * `params`, then the session is looked up, and the work goes to the call desk, the files or the
 * session's messages. A recording must lie in the folder that `recordDir` names, or the saved
 * message won't mention it.
 */
import { randomUUID } from 'node:crypto'
import { assistantOf } from '../../../assistant/assistantOf.ts'
import type { Session } from '../../../assistant/session.ts'
import type { Computer } from '../../../computer/computer.ts'
import { filesOf } from '../../../computer/files.ts'
import { type Call, type Methods, Refusal, world } from '../../../computer/method.ts'
import { anyText, number, object, oneOf, optional, params, ShapeError, text } from '../../../core/shape.ts'
import { inItsWorld } from '../../conversations/inItsWorld.ts'
import { briefingOf } from './briefing.ts'
import { callDeskOf, isDeliveryId, sessionOf } from './CallDesk.ts'
import { digestOf, measureRecording, recordText } from './records.ts'
import { keepsOneRecord } from './versions.ts'

const longestReason = 200

export const callMethods: Methods = inItsWorld({
  'call.lease': (call) => {
    const { action, sessionId, callId, delivery, phase } = params(call, {
      action: oneOf('begin', 'heartbeat', 'end'),
      sessionId: text,
      callId: text,
      delivery: optional(oneOf(true)),
      phase: optional(oneOf('saving')),
      world,
    })
    if (delivery && action !== 'heartbeat')
      throw new ShapeError(`params.delivery has no place in "${action}"`)
    if (phase && action === 'end') throw new ShapeError('params.phase has no place in "end"')
    const { leases } = callDeskOf(call.computer)
    // Comes before the session is looked up, so a lease can go even when its session can't be
    // found, and ending twice is no error.
    if (action === 'end') return void leases.delete(callId)
    sessionOf(call.computer, sessionId)
    const lease = leases.get(callId)
    if (!lease && action === 'heartbeat') throw new Refusal('这通电话的保护已经结束')
    // `delivery` stays true once a heartbeat has set it, while `isSaving` falls back to false when
    // a beat comes without the phase. After begin, heartbeat with delivery, heartbeat, the lease
    // has `beats` 3 and `delivery` true.
    leases.set(callId, {
      sessionId,
      delivery: delivery ?? lease?.delivery ?? false,
      isSaving: phase === 'saving',
      beats: (lease?.beats ?? 0) + 1,
    })
  },

  'call.briefing': (call) => {
    const fields = { sessionId: text, world, capabilityProbe: optional(oneOf(true)) }
    // The probe must still carry a sessionId, though it is answered without looking the session
    // up.
    const { sessionId, capabilityProbe } = params(call, fields)
    // An assistant in the cloud is asked whether calls reach it at all.
    if (capabilityProbe) return { cloudCalls: 1 }
    return briefingOf(call.computer, sessionOf(call.computer, sessionId))
  },

  'call.recordDir': (call) => {
    const { sessionId } = params(call, { sessionId: text, world })
    const dir = recordDir(call.computer, sessionOf(call.computer, sessionId))
    filesOf(call.computer).makeFolder(dir)
    return { dir }
  },

  'call.saveRecord': (call) => saveRecord(call),

  'agent.withdrawDelivery': async (call) => {
    const { sessionId, id } = params(call, { sessionId: text, id: text, world })
    if (!isDeliveryId(id)) throw new ShapeError(`params.id ${id} names no message of a call`)
    return { outcome: await callDeskOf(call.computer).withdraw(sessionOf(call.computer, sessionId), id) }
  },
})

const recordDir = (computer: Computer, { cwd }: Session) => filesOf(computer).join(cwd, '通话录音')

/** What every computer takes. */
const words = {
  sessionId: text,
  transcript: anyText,
  peerName: text,
  seconds: number,
  wavPath: optional(text),
  world,
}

/** What a computer takes that changes its one record with each write. */
const more = {
  callId: optional(text),
  recording: optional(
    object({
      state: oneOf('pending', 'none', 'failed'),
      reason: optional(text),
      keptOn: optional(oneOf('phone')),
    }),
  ),
  truncatedAtSeconds: optional(number),
  truncatedReason: optional(text),
  interrupted: optional(oneOf(true)),
}

function saveRecord(call: Call) {
  const { computer } = call
  // Without a callId there is nothing to recognise an earlier record by, so a repeated save adds
  // another message.
  const { callId, ...record } = keepsOneRecord(computer)
    ? params(call, { ...words, ...more })
    : { callId: undefined, ...params(call, words) }
  if ('recording' in record) checkStatus(record)
  const session = sessionOf(computer, record.sessionId)
  const path = landedPath(computer, session, record.wavPath)

  // A fixed id lets a later save replace the first: for callId "c7" both write `call-record-c7`,
  // so a pending recording becomes a landed one in the same message.
  const id = callId ? `call-record-${callId}` : randomUUID()
  const content = [{ type: 'text' as const, text: recordText({ ...record, wavPath: path }) }]
  const callDigest = digestOf(record.transcript)
  const fields = { content, ...(callDigest && { callDigest }) }
  if (session.messages.some((message) => message.id === id)) session.change(id, fields)
  else session.append({ id, role: 'assistant', createdAt: computer.clock.now(), ...fields })
  assistantOf(computer).changed(session)
  return { ok: true, ...(path && { path }) }
}

type Status = ReturnType<typeof params<typeof words & typeof more>>

function checkStatus({ recording, wavPath, truncatedAtSeconds, truncatedReason = '' }: Status) {
  if (recording && wavPath) throw new ShapeError('params has a wavPath and a recording that is missing')
  // Pending goes without a reason, the other states need one: "none" without a reason compares
  // false with true and is refused.
  if (recording && (recording.state === 'pending') !== (recording.reason === undefined))
    throw new ShapeError(`params.recording "${recording.state}" and its reason don't fit`)
  if (recording?.keptOn && recording.state !== 'failed')
    throw new ShapeError('params.recording.keptOn is for recordings that failed')
  // Position and reason come together or not at all: 12.5 without a reason compares false with
  // true and throws. The length counts UTF-16 units, so an emoji can take two.
  if ((truncatedAtSeconds === undefined) !== !truncatedReason || truncatedReason.length > longestReason)
    throw new ShapeError('params.truncatedAtSeconds needs a reason of at most 200 characters')
}

/** Only recordings in the conversation's own folder are taken. */
function landedPath(computer: Computer, session: Session, path: string | undefined) {
  const files = filesOf(computer)
  // A file that is absent or lies elsewhere, even in a subfolder, is left out and the record is
  // saved without it. One in the right folder but in the wrong format makes `measureRecording`
  // throw, before any message is written.
  if (!path || !files.has(path) || files.parent(path) !== recordDir(computer, session)) return undefined
  return measureRecording(computer, path).path
}
