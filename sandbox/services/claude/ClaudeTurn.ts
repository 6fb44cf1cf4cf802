import { randomUUID } from 'node:crypto'
import type { Clock } from '../../core/clock.ts'
import { ShapeError } from '../../core/shape.ts'

type ClaudeEvent = { type: string } & Record<string, unknown>
type Listener = (event: ClaudeEvent) => void

interface PermissionAnswer {
  allow: boolean
  denyMessage?: string
}

/** Unwinds a turn that was stopped. */
export class TurnStopped extends Error {}

const wordsMs = 60

/** One turn of the coding agent: what it says and does goes to all who follow it, and is kept once it is over. */
export class ClaudeTurn {
  readonly id = randomUUID()
  readonly ended: Promise<void>
  /** The texts that the transcript gets, tool steps among them. */
  readonly texts: string[] = []
  readonly #followers = new Set<Listener>()
  readonly #stopped: Promise<never>
  readonly #asked = new Set<string>()
  /** What somebody hears first who comes later. */
  #soFar: ClaudeEvent[] = []
  #waiting: { requestId: string; settle: (answer: PermissionAnswer) => void } | undefined
  #stop!: (reason: TurnStopped) => void
  #end!: () => void

  constructor(
    /** What the phone calls the turn; none for one that began elsewhere. */
    readonly phoneId: string | undefined,
    readonly prompt: string,
    private readonly clock: Clock,
  ) {
    this.ended = new Promise((resolve) => {
      this.#end = resolve
    })
    this.#stopped = new Promise((_, reject) => {
      this.#stop = reject
    })
    this.#stopped.catch(() => {})
  }

  text = (chinese: string, english: string) =>
    /\p{Script=Han}/u.test(this.prompt) || !/[a-z]/i.test(this.prompt) ? chinese : english

  follow(listener: Listener) {
    for (const event of this.#soFar) listener(event)
    this.#followers.add(listener)
    return this.ended
  }

  wait = (ms: number) => this.#unlessStopped(this.clock.wait(ms))

  begin() {
    this.#emit({ type: 'system', subtype: 'init' })
  }

  /** Writes a text word by word. */
  async say(text: string) {
    for (const piece of text.match(/.{1,6}/gsu) ?? []) {
      this.#emit({ type: 'stream_event', event: { delta: { type: 'text_delta', text: piece } } })
      await this.wait(wordsMs)
    }
    this.texts.push(text)
    this.#finish([{ type: 'text', text }])
  }

  async use(name: string, input: Record<string, unknown>, takesMs = 900) {
    const [detail] = Object.values(input)
    this.texts.push(`[工具] ${name} \`${detail}\``)
    this.#finish([{ type: 'tool_use', id: randomUUID(), name, input }])
    await this.wait(takesMs)
    this.#emit({ type: 'user', message: { content: [{ type: 'tool_result', content: 'ok' }] } })
  }

  /** Asks whether it may use a tool and waits for somebody to answer, however long that takes. */
  async ask(request: { tool_name: string; input: object; display_name?: string; description?: string }) {
    const requestId = randomUUID()
    this.#asked.add(requestId)
    const answered = new Promise<PermissionAnswer>((settle) => {
      this.#waiting = { requestId, settle }
    })
    this.#emit({
      type: 'control_request',
      request_id: requestId,
      request: { subtype: 'can_use_tool', ...request },
    })
    const answer = await this.#unlessStopped(answered)
    this.#soFar = this.#soFar.filter(({ request_id }) => request_id !== requestId)
    this.#emit({ type: 'control_answered', request_id: requestId })
    return answer
  }

  /** Without an id it answers whatever the turn waits for. The second of two answers comes too late. */
  answer(answer: PermissionAnswer, requestId = this.#waiting?.requestId) {
    if (!requestId || !this.#asked.has(requestId)) throw new ShapeError('nobody asked that')
    if (this.#waiting?.requestId !== requestId) return
    this.#waiting.settle(answer)
    this.#waiting = undefined
  }

  stop() {
    this.#stop(new TurnStopped())
  }

  end() {
    this.#end()
    this.#followers.clear()
  }

  #unlessStopped = <Value>(promise: Promise<Value>) => Promise.race([promise, this.#stopped])

  #finish(content: object[]) {
    this.#soFar = this.#soFar.filter(({ type }) => type !== 'stream_event')
    this.#emit({ type: 'assistant', message: { content } })
  }

  #emit(event: ClaudeEvent) {
    const told = { ...event, runId: this.id }
    this.#soFar.push(told)
    for (const tell of this.#followers) tell(told)
  }
}
