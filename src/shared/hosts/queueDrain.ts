import { definedFields } from '../definedFields.ts'
import { isRecord } from '../records.ts'
import { oneLine } from '../text/whitespace.ts'

const reasonLimit = 300

/** Whether a computer feeds its queued messages into a session. */
export interface QueueDrainState {
  drainPaused: boolean
  /** Rises with every change. */
  drainVersion: number
  /** The user's stop paused the queue. */
  heldByStop: boolean
  /** Versions of different epochs can't be compared. */
  drainEpoch?: string
  /** Notices from the background that wait to wake the session. */
  heldWakes?: number
  /** What ended the turn before. */
  pauseReason?: string
}

export function parseQueueDrainState(reply: unknown): QueueDrainState | undefined {
  if (!isRecord(reply)) return undefined
  const { drainPaused, drainVersion, drainEpoch, heldWakes } = reply
  if (typeof drainPaused !== 'boolean' || typeof drainVersion !== 'number') return undefined
  if (!Number.isFinite(drainVersion)) return undefined
  const heldByStop = reply.heldByStop === true
  const hasWakes = typeof heldWakes === 'number' && Number.isFinite(heldWakes) && heldWakes > 0
  return definedFields({
    drainPaused,
    drainVersion,
    heldByStop,
    drainEpoch: typeof drainEpoch === 'string' && drainEpoch ? drainEpoch : undefined,
    heldWakes: hasWakes ? Math.floor(heldWakes) : undefined,
    pauseReason: drainPaused && !heldByStop ? readReason(reply.pauseReason) : undefined,
  })
}

function readReason(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  const reason = oneLine(value)
  return (reason.length > reasonLimit ? `${reason.slice(0, reasonLimit - 1)}…` : reason) || undefined
}

export function parseQueueList(reply: unknown): { items: unknown[]; state?: QueueDrainState } {
  if (Array.isArray(reply)) return { items: reply }
  const items = isRecord(reply) && Array.isArray(reply.items) ? reply.items : []
  return definedFields({ items, state: parseQueueDrainState(reply) })
}

/** Replies may arrive out of order; the newer state stays. */
export function newerDrainState(
  current: QueueDrainState | undefined,
  next: QueueDrainState,
): QueueDrainState {
  if (!current) return next
  const isNewEpoch = current.drainEpoch && next.drainEpoch && current.drainEpoch !== next.drainEpoch
  return isNewEpoch || next.drainVersion >= current.drainVersion ? next : current
}

/** Whether messages wait until the user lets them go on. */
export const isQueueHeld = ({
  localHeld,
  localCount,
  host,
}: {
  localHeld: boolean
  localCount: number
  host?: QueueDrainState
}) => (localHeld && localCount > 0) || host?.drainPaused === true
