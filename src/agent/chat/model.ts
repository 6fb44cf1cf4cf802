import type { ImageRef } from '#shared/media/imageRef.ts'
import type { FusionRun, LiveRun } from '#shared/transcript/liveRun.ts'
import type {
  AudioPart,
  ImagePart,
  SessionMessage,
  SessionMessagePart,
  TodoItem,
} from '#shared/transcript/sessionMessages.ts'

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

export type TranscriptFetchResult =
  | {
      kind: 'record'
      record: TranscriptWindow
      /** What is loaded must go; nothing of it may be kept in front. */
      replace: boolean
    }
  | { kind: 'unchanged'; revision?: number }
  /** The computer has no such session. */
  | { kind: 'missing' }

/** An entry that was moved out of the transcript. */
export interface ArchiveItem {
  id?: string
  /** Place in the archive. */
  index: number
  ts: number
  role: string
  text: string
  content?: readonly SessionMessagePart[]
  kind?: string
}

/** The output of a turn that ended before the history showed it. */
export interface RetainedRun {
  runId: string
  /** The last message when the turn ended: the output stands after it. */
  afterMessageId?: string
  at: number
  live: LiveRun
}

export type InputSource = 'typed' | 'audio'

/** What the user sends, wherever it goes. */
export interface UserInput {
  text: string
  images?: readonly ImagePart[]
  /** Images that the computer has already; then `images` only show them. */
  imageRefs?: readonly ImageRef[]
  audio?: AudioPart
  inputSource?: InputSource
}

export type PendingMessageState =
  /** The computer hasn't confirmed it. */
  | 'unknown'
  /** It runs after the present turn. */
  | 'queued'
  /** The present turn has it. */
  | 'sent'
  | 'rejected'

/** A message handed to a running turn, until the transcript shows that it was read. */
export interface PendingUserMessage extends UserInput {
  id: string
  /** Absent in entries of older versions of the app. */
  state?: PendingMessageState
  /** Delivered in the way of older computers, which can't be repeated. */
  legacy?: true
  at?: number
}

/** A message that waits on the phone for the end of the present turn. */
export interface LocalQueueEntry extends UserInput {
  id: string
  images: readonly ImagePart[]
  /** Who wrote it; only that account sees and sends it. */
  account?: string
}

/** A message that waits on the computer. */
export interface HostQueueItem {
  id: string
  text: string
  imageCount: number
  bgTaskId?: string
  groupTaskId?: string
  groupInboxPreview?: string
  /** The present turn of this world has it already. */
  deliveryWorld?: string
}

export interface PermissionRequest {
  title?: string
  toolName?: string
  description?: string
  command?: string
  paths?: readonly string[]
  risk?: string
  outsideWorkspace?: boolean
}

export interface PermissionDecision {
  behavior: 'allow' | 'deny'
  scope: 'once' | 'session' | 'always'
}

export interface QuestionOption {
  /** What is answered when the option is chosen. */
  value: string
  label: string
  description?: string
}

export interface QuestionRequest {
  question?: string
  options: readonly QuestionOption[]
  multiSelect?: boolean
  allowFreeText?: boolean
  secret?: boolean
  browserTakeover?: unknown
  imageBase64?: string
  imageMediaType?: string
  outboundCall?: unknown
}

export interface QuestionAnswer {
  selected: readonly string[]
  freeText?: string
  images?: readonly ImagePart[]
}

/** What the assistant waits for. */
export interface OpenAsks {
  permission?: {
    permissionId: string
    request: PermissionRequest
    /** Why the last answer didn't reach the computer. */
    error?: string
  }
  question?: {
    questionId: string
    request: QuestionRequest
    error?: string
    /** The answer that didn't arrive. */
    answer?: QuestionAnswer
  }
}
