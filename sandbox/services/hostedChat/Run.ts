import type { World } from '../../core/world.ts'
import { type Chat, type Message, messageOf, newId, type Part } from './state.ts'

export type RunEvent = { type: string } & Record<string, unknown>

const pieceMs = 45

/** Ends the reply where it stands. */
export class Stopped extends Error {}

/** One reply while it is being written: phones may listen from any moment on and hear all of it. */
export class Run {
  isOver = false
  #isStopped = false
  #text = ''
  #thoughts = ''
  readonly #told: string[] = []
  readonly #lines = new Set<ReadableStreamDefaultController<Uint8Array>>()

  constructor(
    readonly world: World,
    readonly chat: Chat,
  ) {}

  emit(event: RunEvent) {
    const data = `data: ${JSON.stringify({ seq: ++this.chat.seq, event })}\n\n`
    this.#told.push(data)
    for (const line of this.#lines) line.enqueue(bytesOf(data))
  }

  /** A line on which the whole reply comes. */
  listen(): ReadableStream<Uint8Array> {
    let own: ReadableStreamDefaultController<Uint8Array>
    return new ReadableStream({
      start: (line) => {
        own = line
        line.enqueue(bytesOf(`: reply\n\n${this.#told.join('')}`))
        if (this.isOver) line.close()
        else this.#lines.add(line)
      },
      cancel: () => void this.#lines.delete(own),
    })
  }

  /** The network between relay and phones fails; the reply goes on. */
  cut() {
    for (const line of this.#lines) line.error('The line of a reply is cut.')
    this.#lines.clear()
  }

  stop() {
    this.#isStopped = true
  }

  async wait(ms: number) {
    await this.world.clock.wait(ms)
    if (this.#isStopped) throw new Stopped()
  }

  async think(text: string) {
    for (const piece of piecesOf(text)) {
      await this.wait(pieceMs)
      this.#thoughts += piece
      this.emit({ type: 'think-delta', text: piece })
    }
  }

  async say(text: string) {
    for (const piece of piecesOf(text)) {
      await this.wait(pieceMs)
      this.#text += piece
      this.emit({ type: 'text-delta', text: piece })
    }
  }

  async use<Result>(name: string, work: () => Promise<Result>) {
    const id = newId('tool')
    this.emit({ type: 'tool-start', id, name })
    const result = await work()
    this.emit({ type: 'tool-end', id, name })
    return result
  }

  /** What has been said so far becomes a message. */
  settle() {
    const parts: Part[] = [
      ...(this.#thoughts ? [{ type: 'thinking', text: this.#thoughts } as const] : []),
      ...(this.#text ? [{ type: 'text', text: this.#text } as const] : []),
    ]
    this.#text = ''
    this.#thoughts = ''
    if (parts.length > 0) this.add(messageOf('assistant', parts, this.world.clock.now()))
  }

  /** Messages with pictures are too large for the line; phones fetch them. */
  add(message: Message) {
    this.chat.messages.push(message)
    const isLarge = message.content.some(({ type }) => type === 'tool_result')
    this.emit(
      isLarge
        ? { type: 'message-complete', truncated: true, message: { ...message, content: [] } }
        : { type: 'message-complete', message },
    )
  }

  end() {
    this.isOver = true
    this.emit({ type: 'done' })
    for (const line of this.#lines) line.close()
    this.#lines.clear()
  }
}

const encoder = new TextEncoder()
const bytesOf = (text: string) => encoder.encode(text)

/** As a model writes: a word or two signs at a time. */
const piecesOf = (text: string) =>
  text.match(/\s*[\p{Script=Han}，。：；、！？]{1,2}|\s*[^\s\p{Script=Han}]+\s*|\s+$/gu) ?? []
