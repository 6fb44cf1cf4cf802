import { type Clock, sleep } from '#platform/clock.ts'
import { isUnknownMethodError } from '#relay/errors.ts'
import { parseQueueList } from '#shared/hosts/queueDrain.ts'
import { isRecord, readRows } from '#shared/records.ts'
import { applySessionSync, buildSyncCursor, sessionSyncTail } from '#shared/sync/sessionSync.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ConversationBinding } from '../ConversationBinding.ts'
import type { PendingUserMessage, TranscriptFetchResult } from '../model.ts'
import { readQueueItem } from '../sending/HostQueue.ts'
import { readTranscript } from '../transcript/readTranscript.ts'
import { historyOf, logWindow, type TranscriptStore } from '../transcript/TranscriptStore.ts'
import { within } from '../waits.ts'
import { SentMessages } from './SentMessages.ts'

const copyReadMs = 1500
/** Until a computer that seems to rest is asked once more, for a turn may just begin. */
const statusAgainMs = 800
/** So much may the clocks of phone and computer differ. */
const clockLeewayMs = 60 * 60_000

/** Whether the assistant works on the session. */
export interface HostRun {
  inProgress: boolean
  /** Empty when the computer doesn't name it. */
  runId: string
}

/** Where the computer has a message of this phone, and under which id. */
export interface Arrival {
  in: 'queue' | 'turn' | 'history'
  id: string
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
  readonly sent = new SentMessages()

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

  /** Where the computer has a message of this phone; false when it surely never came, nothing when nobody can tell. */
  async holds(sought: PendingUserMessage): Promise<Arrival | false | undefined> {
    try {
      return await this.#find(sought)
    } catch {
      return undefined
    }
  }

  /** Looks in the order in which messages move, so that none slips by. */
  async #find(sought: PendingUserMessage): Promise<Arrival | false | undefined> {
    const { ctl, host, id: sessionId, world, worldParams } = this.parts.binding
    const { id, runId, state, legacy } = sought
    const delivery = await unlessTooOld(ctl.deliveryStatus(sessionId, id, worldParams.world, host))
    if (delivery === 'inserted') return { in: 'history', id }
    if (delivery === 'queued') return { in: 'queue', id }
    // It only speaks for what it was handed without a turn.
    if (delivery && !runId) return false
    const { items } = parseQueueList(await this.#ask('queue.list', { sessionId, world }))
    const waiting = readRows(items, readQueueItem).find((item) => this.sent.isSame(item, sought))
    if (waiting) return { in: 'queue', id: waiting.id }
    const run = await this.#settledRun()
    if (run.inProgress && run.runId && run.runId === runId) return { in: 'turn', id }
    const stored = await this.#findStored(sought)
    if (stored) return { in: 'history', id: stored }
    const mayBeIts = run.inProgress && (!run.runId || state === 'queued' || legacy === true)
    return mayBeIts ? undefined : false
  }

  /** Whether the history shows the message, as it was last read. */
  isRecorded(sought: PendingUserMessage) {
    const { window } = this.parts.transcript
    if (!sought.replaces) return this.sent.findIn(window.messages, sought) !== undefined
    const isOldGone = !window.messages.some(({ id }) => id === sought.replaces)
    return isOldGone && !this.sent.isMissingIn(window, sought)
  }

  #ask(method: string, params: object) {
    return unlessTooOld(this.parts.binding.hostCommand(method, params))
  }

  async #settledRun() {
    const { binding, clock } = this.parts
    const ask = async () => {
      const reply = await this.#ask('agent.status', { sessionId: binding.id, ...binding.worldParams })
      const run = reply === undefined ? { inProgress: false, runId: '' } : readRun(reply)
      if (!run) throw new Error('no status')
      return run
    }
    const run = await ask()
    if (run.inProgress) return run
    await sleep(statusAgainMs, clock)
    return ask()
  }

  /** The message's id in the history, which is read back to where the message must stand. */
  async #findStored(sought: PendingUserMessage) {
    const { binding, transcript } = this.parts
    const { after, replaces, at = 0 } = sought
    const isBefore = ({ id, createdAt = at }: SessionMessage) =>
      id === after || (!replaces && createdAt < at - clockLeewayMs)
    const read = await this.fetchTranscriptWindow()
    let record = read.kind === 'record' ? read.record : transcript.currentWindowRecord
    if (read.kind === 'missing') record = undefined
    for (let messages: readonly SessionMessage[] = []; ; ) {
      messages = [...(record?.messages ?? []), ...messages]
      if (messages.some(({ id }) => id === replaces)) return undefined
      const stored = replaces ? undefined : this.sent.findIn(messages, sought)
      if (stored) return stored.id
      const msgOffset = record?.msgOffset ?? 0
      if (msgOffset === 0 || messages.some(isBefore)) {
        // The old one goes when the turn begins, and the new one may never come.
        return this.sent.isMissingIn({ messages, msgOffset }, sought) ? undefined : replaces && sought.id
      }
      const page = { id: binding.id, before: msgOffset, limit: sessionSyncTail, ...binding.worldParams }
      record = readTranscript(await binding.hostCommand('sessions.get', page))
      if (!record?.messages?.length) throw new Error('no page')
    }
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
    return readRun(await binding.hostCommand('agent.status', request).catch(() => undefined))
  }

  /** A cloud assistant that sends whole transcripts only knows whole streams too. */
  async takesLeanStreams() {
    const { binding, takesDeltas } = this.parts
    return !(binding.isCloudHost && binding.world === 'workspace') || takesDeltas()
  }
}

/** The answer of a computer; nothing from one that doesn't know the question. */
const unlessTooOld = <Answer>(answer: Promise<Answer>) =>
  answer.catch((error: unknown) => {
    if (isUnknownMethodError(error)) return undefined
    throw error
  })

function readRun(reply: unknown): HostRun | undefined {
  if (!isRecord(reply) || typeof reply.inProgress !== 'boolean') return undefined
  return { inProgress: reply.inProgress, runId: typeof reply.runId === 'string' ? reply.runId : '' }
}

function readWhole(reply: unknown): TranscriptFetchResult {
  const record = readTranscript(reply)
  if (!record) return { kind: 'missing' }
  return record.unchanged === true
    ? { kind: 'unchanged', revision: record.revision }
    : { kind: 'record', record, replace: false }
}
