import { isQueueHeld, type QueueDrainState } from '#shared/hosts/queueDrain.ts'
import { isEmptyOutputRetry, isRetryExhaustedNotice } from '#shared/transcript/emptyOutput.ts'
import { parseInboundEnvelope } from '#shared/transcript/envelopes/envelopes.ts'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { HostQueueItem, PendingUserMessage } from '../model.ts'
import type { HostQueueView } from '../sending/HostQueue.ts'

interface Shown {
  messages: readonly SessionMessage[]
  live?: LiveRun
}

/** Messages that the transcript and the run show already, by their ids. */
export const shownIds = ({ messages, live }: Shown): ReadonlySet<string> =>
  new Set([
    ...messages.map(({ id }) => id),
    ...(live?.blocks ?? []).flatMap((block) =>
      block.kind === 'user' || block.kind === 'note' ? block.id : [],
    ),
  ])

/** The running turn has the message already, so nobody can take it back; letters of colleagues still wait. */
const isWithTurn = ({ deliveryWorld, text }: HostQueueItem, isHeld: boolean) =>
  deliveryWorld !== undefined && !isHeld && !parseInboundEnvelope(text)

/** What only this phone knows to be on its way, and what waits on the computer, in its order: each message once. */
export function unshown(
  pending: readonly PendingUserMessage[],
  { items, begun }: Pick<HostQueueView, 'items' | 'begun'>,
  shown: ReadonlySet<string>,
  isHeld: boolean,
) {
  const withTurn = [...begun, ...items.filter((item) => isWithTurn(item, isHeld))]
  const delivered = new Set(withTurn.map(({ id }) => id))
  const waiting = [...begun, ...items].filter(({ id }) => !shown.has(id))
  const ids = new Set(waiting.map(({ id }) => id))
  // As long as an earlier message is there, its editor has what was to take its place.
  const isInEditor = ({ replaces }: PendingUserMessage) => replaces !== undefined && shown.has(replaces)
  return {
    pending: pending.filter(
      (message) => !shown.has(message.id) && !ids.has(message.id) && !isInEditor(message),
    ),
    queued: waiting.map((item) => ({ ...item, isDelivered: delivered.has(item.id) })),
  }
}

interface QueueState {
  running: boolean
  runNotice?: string
  lastMessage?: SessionMessage
  localHeld: boolean
  localCount: number
  hostCount: number
  host?: QueueDrainState
}

interface QueueHold {
  /** Notices from the background that wait too. */
  heldWakes?: number
  /** What went wrong with the last turn. */
  reason?: string
}

/** Why nothing goes on until the user says so; nothing while the queue moves by itself. */
export function queueHold({ running, runNotice, lastMessage, ...queue }: QueueState): QueueHold | undefined {
  if (running) return undefined
  const { host, localCount, hostCount } = queue
  const isSaidAbove = (text: string | undefined) => isRetryExhaustedNotice(lastMessage, text)
  const isOnlyRetry =
    lastMessage !== undefined &&
    isEmptyOutputRetry(lastMessage) &&
    localCount + hostCount === 0 &&
    !host?.heldWakes &&
    (!host?.pauseReason || isSaidAbove(host.pauseReason))
  const isHeld = isQueueHeld(queue)
  const hasNotice = Boolean(runNotice) && !isSaidAbove(runNotice)
  if (!hasNotice && (!isHeld || isOnlyRetry)) return undefined
  const isPaused = host?.drainPaused === true
  const reason = isPaused && !isSaidAbove(host.pauseReason) ? host.pauseReason : undefined
  return { ...(isPaused && host.heldWakes && { heldWakes: host.heldWakes }), ...(reason && { reason }) }
}
