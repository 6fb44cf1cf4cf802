import type { FusionRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage, TodoItem } from '#shared/transcript/sessionMessages.ts'

/** The part of a transcript that the phone holds, without gaps. */
export interface ChatWindow {
  messages: readonly SessionMessage[]
  /** Place of the first message in the whole transcript. */
  msgOffset: number
  /** Messages of the user before that place. */
  userTurnsBefore: number
}

/** A deliberation of several models as the session keeps it. */
export interface StoredFusionRun extends Omit<FusionRun, 'round' | 'consultActive'> {
  createdAt: number
}

export interface SessionColleague {
  id?: string
  name?: string
  title?: string
  persona?: string
  kind?: string
}

/** What a computer tells of a session when the phone reads it. Fields that nobody here knows stay as they came. */
export interface TranscriptWindow extends Partial<ChatWindow> {
  id: string
  title?: string
  /** Grows with every change of the transcript. */
  revision?: number
  /** A new one means that the places of older messages no longer hold. */
  storageGeneration?: string
  msgTotal?: number
  cwd?: string
  model?: string
  providerId?: string
  modelRevision?: number
  colleague?: SessionColleague
  colleagueId?: string
  fusionRuns?: readonly StoredFusionRun[]
  todos?: readonly TodoItem[]
  /** Messages taken over from an earlier transcript. */
  carriedTotal?: number
  /** With an older page: the message that follows it. */
  boundaryMessageId?: string
  /** Added by the phone to its own copy. */
  archiveTotal?: number
  [field: string]: unknown
}
