import { sleep } from '#platform/clock.ts'
import { attachmentDisplayName, splitAttachmentBlocks } from '#shared/transcript/attachments/attachments.ts'
import type { ImagePart, SessionMessage, SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { stripTranscriptionNote } from '#shared/transcript/transcriptionNotes.ts'
import { type OpenStream, said, type TestComputer } from './testComputer.ts'

const readingMs = 200
const turnMs = 3000
const uploadMs = 1000

/** What somebody else has asked for. */
const otherId = 'other'

interface Sent {
  id: string
  content: SessionMessagePart[]
  /** It was handed over without a turn: then the computer knows it by its id. */
  isDelivered?: boolean
}

/** How it treats a message that begins a turn, of which nothing is promised. */
export interface Manners {
  /** Until the first word about a turn. */
  thinksMs: number
  /** The message is in the history only when its turn ends. */
  storesLate?: boolean
  /** Nor is it ever, if the turn ends before its first word. */
  losesUnbegun?: boolean
  /** It stands there under an id of the computer's own, without a mark. */
  renames?: boolean
  /** So long it works on something, and what comes meanwhile waits for a turn of its own. */
  queuesMs?: number
}

export const kind: Manners = { thinksMs: readingMs }
export const busy: Manners = { ...kind, queuesMs: 10_000 }
export const plain: Manners = { thinksMs: 7000, storesLate: true, losesUnbegun: true, renames: true }

/** Works through whatever reaches a test's computer, as the assistant of a real one does. */
export class TestAssistant {
  readonly #delivered = new Set<unknown>()
  /** What begins the present turn and isn't in the history yet, and its place there. */
  #late: [place: number, message: SessionMessage] | undefined
  #hasBegun = false
  /** What waits there for a turn of its own. */
  #queue: Sent[] = []
  #isPaused = false
  #version = 1
  #followers: OpenStream[] = []
  #turns = 0
  /** What was said before the conversation was cleared. */
  #cleared: SessionMessage[] = []

  constructor(
    private readonly computer: TestComputer,
    private readonly manners: Manners = kind,
  ) {
    const { answers, clock } = computer
    computer.onStream = this.#streamOpens
    Object.assign(answers, {
      'system.info': () => ({ imageAttachmentsVersion: 1 }),
      'agent.abort': ({ runId, holdQueue }) => this.#stop(runId, holdQueue !== false),
      'agent.deliverUserMessage': ({ id, text, imageCount }) =>
        this.#deliver({ id: String(id), content: [textPart(text), ...pictures(Number(imageCount))] }),
      'agent.deliveryStatus': ({ id }) => ({
        state: this.#delivered.has(id) ? this.#stateOf(id) : 'unknown',
      }),
      'queue.list': () => ({ items: this.#queue.map(queueItem), ...this.#drainState() }),
      'queue.resume': () => this.#resume(),
      'queue.cancel': ({ id }) => this.#cancel(id),
      'image.upload': () => sleep(uploadMs, clock),
      'fs.mkdir': () => null,
      'fs.writeChunk': async ({ dir, name }) => {
        await sleep(uploadMs, clock)
        return { done: true, path: `${dir}/${name}` }
      },
      'audio.upload': async (about) => {
        await sleep(uploadMs, clock)
        return { ...about, type: 'audio', source: `/voice/${++this.#turns}.webm` }
      },
      'audio.transcribe': async ({ audio }) => {
        await sleep(uploadMs, clock)
        const recording = audio as { durationMs: number }
        const transcription = { status: 'completed', text: `said in ${recording.durationMs} ms` }
        return { ...recording, transcription }
      },
    } satisfies TestComputer['answers'])
  }

  /** What this phone has said, as the assistant read it: with a plus for each picture, and the names of files. */
  get heard() {
    const isHeard = ({ id, role }: SessionMessage) => role === 'user' && id !== otherId
    return [...this.#cleared, ...this.#withLate()].filter(isHeard).map(wholeText)
  }

  /** Somebody begins a new conversation in place of this one, from another device. */
  clear() {
    const { computer } = this
    this.#queue = []
    // What it began with goes with the others.
    this.#hasBegun = true
    if (computer.runId) this.#end({ type: 'aborted' })
    this.#cleared.push(...computer.messages.splice(0))
    computer.generation = `after ${++this.#turns}`
    computer.write()
    const { revision } = computer
    computer.notify('sessions', { historyReset: { revision, runId: 'cleared', cutIndex: 0 } })
  }

  /** Works on something that somebody else has asked for. */
  beBusy() {
    this.#begin({ id: otherId, content: [textPart('something else')] }, 'r0')
  }

  #streamOpens = (stream: OpenStream) => {
    const { clock, runId } = this.computer
    const { prompt, clientMessageId, images, imageRefs, audio, editFromMessageId } = stream.params
    if (prompt === undefined) {
      if (runId) this.#followers.push(stream)
      else clock.after(0, stream.end)
      return
    }
    const shown = [images, imageRefs].flatMap((list) => (Array.isArray(list) ? pictures(list.length) : []))
    const sound = audio ? [structuredClone(audio) as SessionMessagePart] : []
    const named = this.manners.renames ? undefined : clientMessageId
    const id = String(named ?? `own-${++this.#turns}`)
    const message = { id, content: [textPart(prompt), ...shown, ...sound] }
    if (!runId) {
      this.#followers.push(stream)
      this.#cutAt(editFromMessageId)
      return this.#begin(message, String(stream.params.runId))
    }
    this.#queue.push(message)
    this.#version++
    clock.after(readingMs, () => {
      stream.emit({ type: 'queued', id })
      stream.end()
      this.computer.notify('queue')
    })
  }

  /** A message is written anew: the old one goes, and all after it. */
  #cutAt(id: unknown) {
    const { computer } = this
    const place = computer.messages.findIndex((message) => message.id === id)
    if (place < 0) return
    computer.messages.splice(place)
    computer.write()
  }

  #begin({ id, content, isDelivered }: Sent, runId = `own-run-${++this.#turns}`) {
    const { clock } = this.computer
    const { thinksMs, storesLate, renames, queuesMs = turnMs } = this.manners
    const isMarked = isDelivered || !renames
    const message: SessionMessage = {
      id,
      role: 'user',
      content,
      createdAt: clock.now(),
      ...(isMarked && { deliveryConsumed: true }),
    }
    this.computer.runId = runId
    this.#hasBegun = false
    if (storesLate && !isDelivered) this.#late = [this.computer.messages.length, message]
    else this.computer.write(message)
    this.#tell()
    const isGoingOn = () => this.computer.runId === runId
    clock.after(thinksMs, () => {
      if (!isGoingOn()) return
      this.#hasBegun = true
      if (isMarked) this.#emit({ type: 'delivery-consumed', message: { id } })
      this.#emit(start(runId))
    })
    clock.after(thinksMs + queuesMs - readingMs, () => {
      if (isGoingOn()) this.#end({ type: 'done' }, said(`answer to ${runId}`, 'done', 'assistant'))
    })
  }

  #end(event: object, ...answer: SessionMessage[]) {
    if (!this.#hasBegun && this.manners.losesUnbegun) this.#late = undefined
    this.computer.messages = this.#withLate()
    this.#late = undefined
    this.computer.write(...answer)
    this.computer.runId = undefined
    this.#emit(event)
    for (const stream of this.#followers.splice(0)) stream.end()
    this.#tell()
    const next = this.#isPaused ? undefined : this.#queue.shift()
    if (next) this.#begin(next)
  }

  #withLate() {
    const { messages } = this.computer
    if (!this.#late) return messages
    const [place, message] = this.#late
    return [...messages.slice(0, place), message, ...messages.slice(place)]
  }

  #emit(...events: object[]) {
    for (const stream of this.#followers) stream.emit(...events)
  }

  #tell() {
    this.computer.notify('sessions')
    this.computer.notify('run')
    this.computer.notify('queue')
  }

  /** The same id again changes nothing. */
  #deliver(message: Sent) {
    const { id, content } = message
    const state = this.#stateOf(id)
    if (state !== 'unknown') return { id, state, offered: true }
    this.#delivered.add(id)
    if (!this.computer.runId) this.#begin({ ...message, isDelivered: true })
    else if (this.manners.queuesMs) {
      this.#queue.push({ ...message, isDelivered: true })
      this.#version++
      this.computer.notify('queue')
      return { id, state: 'queued' }
    } else {
      const inserted: SessionMessage = {
        id,
        role: 'user',
        content,
        insertedMidRun: true,
        deliveryConsumed: true,
      }
      // Whoever reads what comes meanwhile has begun.
      this.#hasBegun = true
      this.computer.write(inserted)
      this.#emit({ type: 'user-inserted', message: inserted })
    }
    return { id, state: 'inserted', offered: true }
  }

  #cancel(id: unknown) {
    this.#queue = this.#queue.filter((message) => message.id !== id)
    this.#version++
    this.computer.notify('queue')
    return null
  }

  #stateOf(id: unknown) {
    if (this.computer.messages.some((message) => message.id === id)) return 'inserted'
    return this.#queue.some((message) => message.id === id) ? 'queued' : 'unknown'
  }

  #stop(runId: unknown, holdQueue: boolean) {
    if (holdQueue && this.#queue.length > 0) this.#isPaused = true
    this.#version++
    if (this.computer.runId === runId) this.#end({ type: 'aborted' })
    return this.#drainState()
  }

  #resume() {
    this.#isPaused = false
    this.#version++
    const next = this.computer.runId ? undefined : this.#queue.shift()
    if (next) this.#begin(next)
    return this.#drainState()
  }

  #drainState = () => ({
    drainPaused: this.#isPaused,
    drainVersion: this.#version,
    heldByStop: this.#isPaused,
  })
}

const start = (runId: string) => ({ type: 'message-start', messageId: `answer to ${runId}` })

const textPart = (text: unknown) => ({ type: 'text', text: String(text) }) as const

const pictures = (count: number): ImagePart[] =>
  Array.from({ length: count }, () => ({ type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' }))

const queueItem = ({ id, content }: Sent) => ({
  id,
  text: content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n'),
  imageCount: content.filter(({ type }) => type === 'image').length,
})

function wholeText({ content }: SessionMessage) {
  const texts = content.flatMap((part) => (part.type === 'text' ? [stripTranscriptionNote(part.text)] : []))
  const { body, files } = splitAttachmentBlocks(texts.join('\n'))
  const pluses = content.map(({ type }) => (type === 'image' ? '+' : ''))
  return [body + pluses.join(''), ...files.map(attachmentDisplayName)].join(' ')
}
