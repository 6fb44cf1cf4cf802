import { countOf, filledText, isNumberBetween, isRecord } from '#shared/records.ts'

/** The last moment that a `Date` can hold. */
const endOfTime = 8.64e15

export const timeOf = (value: unknown) => (isNumberBetween(value, 0, endOfTime) ? value : 0)
/** Versions of results begin with 1. */
export const revisionOf = (value: unknown) => Math.max(1, countOf(value))
/** Empty and missing mean the same: there is no further page. */
export const cursorOf = (value: unknown) => filledText(value)

export const participantKinds = ['ai', 'bot', 'human'] as const
export type ParticipantKind = (typeof participantKinds)[number]

/** Somebody as tasks, comments and mentions name them. */
export interface ParticipantRef {
  kind: ParticipantKind
  /** A colleague's id, or the one that people and bots have in the group's roster; no account. */
  id: string
}

export function readParticipantRef(value: unknown): ParticipantRef | undefined {
  if (!isRecord(value)) return undefined
  const [kind, id] = [participantKinds.find((name) => name === value.kind), filledText(value.id)]
  return kind && id ? { kind, id } : undefined
}

/**
 * Who works on something, or has made it: "agent:" and a colleague's id, or the id that a person or bot has in the
 * roster.
 */
export type SaverKey = string

export const saverKeyOf = ({ kind, id }: ParticipantRef): SaverKey => (kind === 'ai' ? `agent:${id}` : id)

/** What tells of live work names bots "bot:" and their id, and colleagues by their bare id. */
export const saverOfWorker = (worker: string): SaverKey =>
  worker.startsWith('bot:') ? worker.slice('bot:'.length) : `agent:${worker}`
