import type { TranscriptWindow } from '#agent/mirror/transcriptWindow.ts'
import type { ImageRef } from '#shared/media/imageRef.ts'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { AudioPart, ImagePart, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'

export type TranscriptFetchResult =
  | {
      kind: 'record'
      record: TranscriptWindow
      /** What is loaded must go; nothing of it may be kept in front. */
      replace: boolean
      /** The computer was set back or begins anew: it counts its changes from another start. */
      startsOver?: boolean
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

type InputSource = 'typed' | 'audio'

/** What the user sends, wherever it goes. */
export interface UserInput {
  text: string
  images?: readonly ImagePart[]
  /** Images that the computer has already; then `images` only show them. */
  imageRefs?: readonly ImageRef[]
  audio?: AudioPart
  /** The recording's own id: under it the computer is asked for its words, however often. */
  voiceId?: string
  inputSource?: InputSource
}

export type PendingMessageState = 'unknown' | 'queued' | 'sent' | 'rejected'

/**
 * A message on its way to the computer, by what the computer has said of it:
 *
 * | state    | the computer …             | what comes next                                                     |
 * |----------|----------------------------|---------------------------------------------------------------------|
 * | unknown  | has said nothing           | it is brought; if it `wasTried`, the computer is asked for it first |
 * | queued   | keeps it for its next turn | the transcript shows it                                             |
 * | sent     | has given it to a turn     | the same                                                            |
 * | rejected | won't have it              | the user takes it back; a recording waits for a turn of its own     |
 *
 * One that was to begin a turn has a `runId`, and has arrived once the transcript has it; any other, once it was read
 * there.
 */
export interface PendingUserMessage extends UserInput {
  id: string
  /** Absent in entries of older versions of the app. */
  state?: PendingMessageState
  /** It left this phone before, so that the computer may have it. */
  wasTried?: true
  /** The run that it was to begin. */
  runId?: string
  /** The earlier message that it takes the place of, rewritten. */
  replaces?: string
  /** The user stopped it on its way: if the computer hasn't got it, it leaves only when they say so. */
  isStopped?: true
  /** What the conversation ended with when it left: once that is gone, it may have been heard and cleared away. */
  after?: string
  /** Which history that was; empty when there was none yet, and nothing when it hadn't been read. */
  history?: string
  /** Why the computer refused it, in its own words. */
  reason?: string
  /** Delivered in the way of older computers, which can't be repeated. */
  legacy?: true
  at?: number
}

/** A message that waits on the phone for a turn of its own, or for the user. */
export interface LocalQueueEntry extends UserInput {
  id: string
  images: readonly ImagePart[]
  /** Who wrote it; only that account sees and sends it. */
  account?: string
  /** It leaves by itself at the end of the present turn. */
  isDue?: boolean
  /** It was taken back, and leaves only when the user says so. */
  isAside?: boolean
  /** So many images are stored elsewhere and still have to be read. */
  leftOut?: number
  /** So many images weren't there any more. */
  lost?: number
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
