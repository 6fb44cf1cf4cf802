import { fieldsOf, filledText, isRecord, listOf } from '#shared/records.ts'

export interface MemoryEntry {
  id: string
  text: string
  kind: string
  /** The assistant wrote it down by itself. */
  isLearned: boolean
}

export interface MemoryListing {
  entries: readonly MemoryEntry[]
  /** How many there are, also of those that aren't listed. */
  total: number
  /** Some can't be read now. */
  isIncomplete: boolean
  /** Finds words only, not meanings. */
  isDegraded: boolean
}

export interface PersonaFile {
  text: string
  state?: 'unreadable' | 'absent'
  /** Why it couldn't be read. */
  reason?: string
  /** Only its beginning came. */
  truncated: boolean
  max?: number
}

export interface ChannelState {
  id: string
  isConnected: boolean
  /** Has to be bound again. */
  isExpired: boolean
  lastPollAt?: number
}

export const readMemories = (reply: unknown): readonly MemoryEntry[] =>
  listOf(fieldsOf(reply).entries).flatMap((entry) => {
    const { id, text, kind, source } = fieldsOf(entry)
    if (!filledText(id) || typeof text !== 'string') return []
    return [{ id: String(id), text, kind: filledText(kind) ?? 'fact', isLearned: source === 'review' }]
  })

export function readMemoryListing(reply: unknown): MemoryListing {
  const { total, health } = fieldsOf(reply)
  const entries = readMemories(reply)
  const { lastError, semantic } = fieldsOf(health)
  return {
    entries,
    total: typeof total === 'number' ? total : entries.length,
    isIncomplete: Boolean(lastError),
    isDegraded: semantic === 'degraded',
  }
}

/** Nothing when the reply is none: what isn't known must not be written over. */
export function readPersona(reply: unknown): PersonaFile | undefined {
  if (!isRecord(reply)) return
  const { text, state, reason, truncated, max } = reply
  const isKnown = state === 'unreadable' || state === 'absent'
  if (typeof text !== 'string' && !isKnown) return
  return {
    text: typeof text === 'string' ? text : '',
    ...(isKnown && { state }),
    ...(filledText(reason) && { reason: String(reason) }),
    truncated: truncated === true,
    ...(typeof max === 'number' && max > 0 && { max }),
  }
}

/** Those that are switched on. */
export const readChannels = (reply: unknown): readonly ChannelState[] =>
  listOf(fieldsOf(reply).channels).flatMap((channel) => {
    const { id, enabled, connected, status, lastPollAt } = fieldsOf(channel)
    if (!filledText(id) || enabled !== true) return []
    return [
      {
        id: String(id),
        isConnected: connected === true,
        isExpired: status === 'expired',
        ...(typeof lastPollAt === 'number' && { lastPollAt }),
      },
    ]
  })

const channelStaleMs = 5 * 60_000

/** For how many minutes a connected channel has been silent, once that is too long. */
export function silentMinutes({ isConnected, lastPollAt }: ChannelState, now: number) {
  if (!isConnected || lastPollAt === undefined || now - lastPollAt <= channelStaleMs) return
  return Math.round((now - lastPollAt) / 60_000)
}

/** How many of a computer's skills the assistant has. */
export const countAssistantSkills = (reply: unknown) =>
  listOf(fieldsOf(reply).skills).filter((skill) => {
    const { worlds } = fieldsOf(skill)
    return !Array.isArray(worlds) || worlds.includes('workspace')
  }).length
