import { isRecord } from '#shared/records.ts'

const deliveryIdLimit = 200

/** Names the message that carries a request of a call into the session on the computer. */
export const callDeliveryId = (callId: string, toolCallId: string) => `call:${callId}:${toolCallId}`

export const isCallDeliveryId = (id: unknown): id is string =>
  typeof id === 'string' && id.length <= deliveryIdLimit && /^call:.+:.+$/s.test(id)

/** Whether a computer's "system.info" says that it takes the messages of a call. */
export const hostSupportsCallDelivery = (info: unknown) => isRecord(info) && info.callDelivery === 1

/** What a computer says of the messages that a call delivered into its session. */
export type CallDeliveryRecord =
  /** Put into a running turn, which may have read it already. */
  | { kind: 'inserted'; id: string; consumed: boolean }
  | { kind: 'queued'; id: string; ahead?: number }
  | { kind: 'read'; ids: string[]; requeued?: string[]; withdrawn?: string }
  | { kind: 'withdrawn'; id: string }
  /** Nothing but that the computer knows it for a call's message. */
  | { kind: 'marked' }

/** Reads such a record from an event of a run, or from the run's result. */
export function parseCallDeliveryRecord(value: unknown): CallDeliveryRecord | undefined {
  if (!isRecord(value)) return undefined
  const isMarked = value.callDelivery === 1
  switch (value.type) {
    case 'inserted':
    case 'queued':
      if (!isCallDeliveryId(value.id)) break
      return isMarked ? placed(value.type, value.id, value) : undefined
    case 'call-read': {
      const lists = isMarked && readIdLists(value.ids, value.requeued)
      return lists ? { kind: 'read', ...lists } : undefined
    }
    case 'delivery-withdrawn':
      return isCallDeliveryId(value.id) ? { kind: 'withdrawn', id: value.id } : undefined
  }
  return isMarked ? readResult(value) : undefined
}

function readResult(value: Record<string, unknown>): CallDeliveryRecord {
  const { outcome, messageId, deliveryWithdrawn, callIds, requeued } = value
  if ((outcome === 'inserted' || outcome === 'queued') && isCallDeliveryId(messageId)) {
    return placed(outcome, messageId, value)
  }
  const withdrawn = isCallDeliveryId(deliveryWithdrawn) ? deliveryWithdrawn : undefined
  const lists = readIdLists(callIds ?? [], requeued)
  if (lists) return { kind: 'read', ...lists, ...(withdrawn && { withdrawn }) }
  return withdrawn ? { kind: 'withdrawn', id: withdrawn } : { kind: 'marked' }
}

function placed(
  kind: 'inserted' | 'queued',
  id: string,
  { deliveryConsumed, ahead }: Record<string, unknown>,
): CallDeliveryRecord {
  if (kind === 'inserted') return { kind, id, consumed: deliveryConsumed === true }
  return { kind, id, ...(Number.isSafeInteger(ahead) && Number(ahead) >= 0 && { ahead: Number(ahead) }) }
}

/** One id that can't be right spoils both lists. */
function readIdLists(read: unknown, requeued: unknown = []) {
  if (!areDeliveryIds(read) || !areDeliveryIds(requeued)) return undefined
  const ids = [...new Set(read)]
  const back = [...new Set(requeued)].filter((id) => !ids.includes(id))
  return ids.length || back.length ? { ids, ...(back.length && { requeued: back }) } : undefined
}

const areDeliveryIds = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every(isCallDeliveryId)

const withdrawOutcomes = ['withdrawn', 'read', 'unknown'] as const

export type WithdrawOutcome = (typeof withdrawOutcomes)[number]

/** What became of a message that was to be taken back, by the computer's reply. */
export function withdrawOutcome(reply: unknown): WithdrawOutcome | undefined {
  const said = isRecord(reply) ? reply.outcome : reply
  return withdrawOutcomes.find((outcome) => outcome === said)
}
