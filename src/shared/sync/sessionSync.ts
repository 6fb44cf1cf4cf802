import { isRecord } from '../records.ts'
import { isWireHash } from './wireHash.ts'

interface SyncedMessage {
  id?: unknown
  role?: unknown
  /** The computer's hash of the message. */
  wireHash?: unknown
}

/** The loaded part of a transcript. */
export interface TranscriptWindow<Message extends SyncedMessage = SyncedMessage> {
  messages: readonly Message[]
  /** Place of the first loaded message in the whole transcript. */
  msgOffset: number
  /** Messages of the user before that place. */
  userTurnsBefore: number
}

type SessionRecord = Record<string, unknown>

/** Tells the computer which end of the transcript the phone holds. */
interface SessionSyncCursor {
  g: string
  r: number
  /** Place just after the anchor, the last message whose hash is known. */
  n: number
  last: string
  /** The hashes up to and with the anchor's, oldest first. */
  recent: string
}

type SessionSyncResult<Message> =
  | { kind: 'unchanged'; reply: SessionRecord }
  | { kind: 'record'; record: SessionRecord; replace: boolean; mode: 'reset'; reason?: string }
  | { kind: 'record'; record: RebuiltRecord<Message>; replace: false; mode: 'delta' }

type RebuiltRecord<Message> = SessionRecord & {
  messages: Message[]
  msgOffset: number
  msgTotal: number
  userTurnsBefore: number
}

export class SessionSyncMismatchError extends Error {
  override name = 'SessionSyncMismatchError'

  constructor(detail: string) {
    super(`增量同步对不上:${detail}`)
  }
}

/** How many messages are asked for from the end of a transcript. */
export const sessionSyncTail = 80

/** With these the loaded part of a transcript is replaced, not merged with the new one. */
const sessionSyncResetReasons: readonly string[] = ['generation', 'revision', 'truncated', 'diverged']

const mostHashes = 80

export function buildSyncCursor(
  { messages, msgOffset }: Pick<TranscriptWindow, 'messages' | 'msgOffset'>,
  previous: SessionRecord | undefined,
): SessionSyncCursor | undefined {
  const { storageGeneration: g, revision: r } = previous ?? {}
  if (typeof g !== 'string' || g === '' || !Number.isSafeInteger(r)) return
  const anchor = messages.findLastIndex((message) => isWireHash(message.wireHash))
  const last = messages[anchor]?.id
  if (typeof last !== 'string' || last === '') return
  const recent: string[] = []
  for (let at = anchor; recent.length < mostHashes; at--) {
    const hash = messages[at]?.wireHash
    if (!isWireHash(hash)) break
    recent.push(hash)
  }
  return { g, r: Number(r), n: msgOffset + anchor + 1, last, recent: recent.reverse().join('') }
}

/** Joins what a computer sent with the loaded messages; nothing when the reply is an ordinary full record. */
export function applySessionSync<Message extends SyncedMessage>(
  window: TranscriptWindow<Message>,
  previous: SessionRecord | undefined,
  reply: SessionRecord,
  cursor: SessionSyncCursor | undefined,
): SessionSyncResult<Message> | undefined {
  const { sync, ...rest } = reply
  if (!isRecord(sync)) return
  switch (sync.mode) {
    case 'unchanged':
      return { kind: 'unchanged', reply: rest }
    case 'reset': {
      const reason = typeof sync.reason === 'string' ? sync.reason : undefined
      const replace = reason !== undefined && sessionSyncResetReasons.includes(reason)
      return { kind: 'record', record: rest, replace, mode: 'reset', reason }
    }
    case 'delta': {
      if (!cursor || sync.base !== cursor.n) {
        throw new SessionSyncMismatchError(`base=${sync.base} cursor=${cursor?.n ?? 'none'}`)
      }
      const record = {
        ...rest,
        ...rebuildWindow(window, cursor, entriesOf<Message>(sync.entries), Number(rest.msgTotal)),
        ...fusionRuns(previous?.fusionRuns, rest.fusionRuns, sync.fusionFrom),
      }
      return { kind: 'record', record, replace: false, mode: 'delta' }
    }
  }
}

function entriesOf<Message>(entries: unknown) {
  const byPlace = new Map<number, Message>()
  for (const entry of Array.isArray(entries) ? entries : []) {
    if (isRecord(entry) && Number.isSafeInteger(entry.at) && isRecord(entry.message)) {
      byPlace.set(Number(entry.at), entry.message as Message)
    }
  }
  return byPlace
}

function rebuildWindow<Message extends SyncedMessage>(
  { messages, msgOffset, userTurnsBefore }: TranscriptWindow<Message>,
  { n, last }: SessionSyncCursor,
  entries: ReadonlyMap<number, Message>,
  msgTotal: number,
) {
  if (messages[n - 1 - msgOffset]?.id !== last) throw new SessionSyncMismatchError(`snapshot lost ${last}`)
  if (!Number.isSafeInteger(msgTotal) || msgTotal < n) {
    throw new SessionSyncMismatchError(`msgTotal=${msgTotal}`)
  }
  let start = n - 1
  for (const place of entries.keys()) start = Math.min(start, place)
  start = Math.max(start, msgOffset)

  const rebuilt: Message[] = []
  for (let place = start; place < msgTotal; place++) {
    const message = entries.get(place) ?? (place < n ? messages[place - msgOffset] : undefined)
    if (!message) throw new SessionSyncMismatchError(`hole at ${place}`)
    rebuilt.push(message)
  }
  const passed = messages.slice(0, start - msgOffset).filter(({ role }) => role === 'user').length
  return { messages: rebuilt, msgOffset: start, msgTotal, userTurnsBefore: userTurnsBefore + passed }
}

function fusionRuns(known: unknown, sent: unknown, from: unknown) {
  if (typeof from !== 'number') return Array.isArray(known) ? { fusionRuns: known } : {}
  const isEarlier = (run: unknown) => isRecord(run) && Number(run.createdAt) < from
  const earlier = Array.isArray(known) ? known.filter(isEarlier) : []
  return { fusionRuns: [...earlier, ...(Array.isArray(sent) ? sent : [])] }
}
