import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { redactForMirror } from './mailCredentials.ts'
import type { TranscriptWindow } from './transcriptWindow.ts'

const mirrorChunkMessages = 40
/** At least so many of the last messages are kept. */
const mirrorTailMessages = 80

/** A session without its messages, and where its chunks lie. */
export interface SessionHeader extends TranscriptWindow {
  chunked: true
  /** The place after the last chunk. */
  chunkCount: number
  firstChunk: number
  /** Messages before the last chunk, and how many of them are the user's. */
  prefixMessages: number
  prefixUserTurns: number
}

interface ChunkedSession {
  header: SessionHeader
  /** Messages by the place of their chunk in the whole transcript, in its order. */
  chunks: [place: number, messages: readonly SessionMessage[]][]
}

/**
 * Cuts a transcript where the places of its messages divide by 40, so that a longer one later has the same
 * chunks but for the last.
 */
export function splitSession(window: TranscriptWindow): ChunkedSession {
  const { messages = [] } = window
  const start = wholeNumber(window.msgOffset)
  const end = start + messages.length
  const keepFrom = Math.max(start, chunkAt(Math.max(0, end - mirrorTailMessages)) * mirrorChunkMessages)
  const kept = messages.slice(keepFrom - start).map(redactForMirror)
  const firstChunk = chunkAt(keepFrom)
  const lastChunk = kept.length > 0 ? chunkAt(end - 1) : firstChunk

  const chunks: ChunkedSession['chunks'] = []
  for (let place = keepFrom; place < end; ) {
    const next = (chunkAt(place) + 1) * mirrorChunkMessages
    chunks.push([chunkAt(place), kept.slice(place - keepFrom, next - keepFrom)])
    place = next
  }
  const prefix = chunks.slice(0, -1).flatMap(([, chunk]) => chunk)
  const dropped = messages.slice(0, keepFrom - start)
  const header: SessionHeader = {
    ...window,
    messages: [],
    msgOffset: keepFrom,
    userTurnsBefore: wholeNumber(window.userTurnsBefore) + userTurns(dropped),
    chunked: true,
    chunkCount: lastChunk + 1,
    firstChunk,
    prefixMessages: prefix.length,
    prefixUserTurns: userTurns(prefix),
  }
  return { header, chunks }
}

/** The last chunk with the one before it, if that is there. */
export function joinSession(
  header: SessionHeader,
  tail: readonly SessionMessage[],
  before: readonly SessionMessage[],
): TranscriptWindow {
  const previous = before.length <= header.prefixMessages ? before : []
  return {
    ...header,
    messages: [...previous, ...tail],
    msgOffset: (header.msgOffset ?? 0) + header.prefixMessages - previous.length,
    userTurnsBefore: (header.userTurnsBefore ?? 0) + header.prefixUserTurns - userTurns(previous),
  }
}

const chunkAt = (place: number) => Math.floor(place / mirrorChunkMessages)
const wholeNumber = (value = 0) => Math.max(0, Math.floor(value))
const userTurns = (messages: readonly SessionMessage[]) =>
  messages.filter(({ role }) => role === 'user').length
