import type { Clock } from '#platform/clock.ts'
import { parseQueueList } from '#shared/hosts/queueDrain.ts'
import { isRecord } from '#shared/records.ts'
import { applySessionSync, buildSyncCursor, sessionSyncTail } from '#shared/sync/sessionSync.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage, TranscriptFetchResult } from '../model.ts'
import { isRecordingIn } from '../sending/enclosures/isRecordingIn.ts'
import { readTranscript } from '../transcript/readTranscript.ts'
import { historyOf, logWindow, type TranscriptStore } from '../transcript/TranscriptStore.ts'
import { within } from '../waits.ts'

const copyReadMs = 1500
/** So much may the clocks of phone and computer differ. */
const clockLeewayMs = 60 * 60_000

/** Whether the assistant works on the session. */
export interface HostRun {
  inProgress: boolean
  /** Empty when the computer doesn't name it. */
  runId: string
}

interface HostHistoryParts {
  binding: ConversationBinding
  transcript: TranscriptStore
  /** Whether the computer sends only what changed. */
  takesDeltas: () => Promise<boolean>
  clock: Clock
}

/** What the computer has of the session. */
export class HostHistory {
  /** The phone's own copy is being read: with it, less has to be fetched. */
  copyRead: Promise<unknown> | undefined

  constructor(private readonly parts: HostHistoryParts) {}

  /** Reads the end of the transcript, or what changed of it. */
  async fetchTranscriptWindow({
    baseline = false,
    ifRevision,
  }: {
    baseline?: boolean
    ifRevision?: number
  } = {}) {
    const { binding, transcript, takesDeltas, clock } = this.parts
    const request = { id: binding.id, tail: sessionSyncTail, ...binding.worldParams }
    if (!(await takesDeltas())) {
      const condition = ifRevision === undefined ? {} : { ifRevision }
      return readWhole(await binding.hostCommand('sessions.get', { ...request, ...condition }))
    }
    const hasNothing = transcript.window.messages.length === 0
    if (!baseline && hasNothing && this.copyRead) await within(this.copyRead, copyReadMs, clock)
    const cursor = baseline ? undefined : buildSyncCursor(transcript.window, transcript.currentWindowRecord)
    const reply = await binding.hostCommand('sessions.get', { ...request, lean: 1, sync: cursor ?? {} })
    return this.#readChanges(reply, cursor)
  }

  #readChanges(reply: unknown, cursor: ReturnType<typeof buildSyncCursor>): TranscriptFetchResult {
    const { binding, transcript } = this.parts
    const whole = readTranscript(reply)
    if (!whole || !isRecord(reply)) return { kind: 'missing' }
    const synced = applySessionSync(transcript.window, transcript.currentWindowRecord, reply, cursor)
    if (!synced) return { kind: 'record', record: whole, replace: false }
    if (synced.kind === 'unchanged') return { kind: 'unchanged', revision: whole.revision }
    const record = readTranscript(synced.record) ?? whole
    if (synced.mode === 'reset') {
      const reason = synced.reason ?? '?'
      logWindow(`reset session=${binding.id.slice(0, 8)} reason=${reason}`, transcript.window, record)
      const startsOver = reason === 'generation' || reason === 'revision'
      return { kind: 'record', record, replace: synced.replace, startsOver }
    }
    return { kind: 'record', record, replace: synced.replace }
  }

  /** Whether the computer has a message of this phone, if only in its queue; nothing when it can't be asked. */
  async holds({ id, text, audio }: Pick<PendingUserMessage, 'audio' | 'id' | 'text'>) {
    const { binding, transcript } = this.parts
    // A recording that begins a turn gets another id there: the queue tells only its words, without which none leaves.
    const hasWords = audio?.transcription?.status === 'completed'
    const isWaiting = (item: unknown) =>
      isRecord(item) && (item.id === id || (hasWords && item.text === text))
    const place = { sessionId: binding.id, world: binding.world }
    // First the queue, for messages go from there into the transcript.
    const queue = await binding.hostCommand('queue.list', place).catch(() => undefined)
    if (parseQueueList(queue).items.some(isWaiting)) return true
    const read = await this.fetchTranscriptWindow().catch(() => undefined)
    const { messages = [] } = read?.kind === 'record' ? read.record : transcript.window
    return read && messages.some((message) => message.id === id || isRecordingIn(message, audio))
  }

  /** Whether the conversation may have been cleared since a message left; nothing when the computer can't be asked. */
  async mayBeCleared({ after, at = 0, history }: Pick<PendingUserMessage, 'after' | 'at' | 'history'>) {
    const read = await this.fetchTranscriptWindow().catch(() => undefined)
    if (!read) return undefined
    if (read.kind === 'missing') return Boolean(after || history)
    const record = read.kind === 'record' ? read.record : this.parts.transcript.currentWindowRecord
    const { messages = [], msgOffset = 0 } = record ?? {}
    if (messages.some(({ id }) => id === after)) return false
    // Nothing had been read then, but what is that much older was surely there.
    const isOlder = ({ carried, createdAt = at }: SessionMessage) =>
      !carried && createdAt < at - clockLeewayMs
    if (history === undefined && messages.some(isOlder)) return false
    // Earlier ones may be there without being read.
    const isSeen = after !== undefined && msgOffset === 0
    return isSeen || (history !== '' && history !== historyOf(record))
  }

  /** Whether the assistant works on the session; nothing when the computer can't say. */
  async readStatus(): Promise<HostRun | undefined> {
    const { binding } = this.parts
    const request = { sessionId: binding.id, ...binding.worldParams }
    const reply = await binding.hostCommand('agent.status', request).catch(() => undefined)
    if (!isRecord(reply) || typeof reply.inProgress !== 'boolean') return undefined
    return { inProgress: reply.inProgress, runId: typeof reply.runId === 'string' ? reply.runId : '' }
  }

  /** A cloud assistant that sends whole transcripts only knows whole streams too. */
  async takesLeanStreams() {
    const { binding, takesDeltas } = this.parts
    return !(binding.isCloudHost && binding.world === 'workspace') || takesDeltas()
  }
}

function readWhole(reply: unknown): TranscriptFetchResult {
  const record = readTranscript(reply)
  if (!record) return { kind: 'missing' }
  return record.unchanged === true
    ? { kind: 'unchanged', revision: record.revision }
    : { kind: 'record', record, replace: false }
}
