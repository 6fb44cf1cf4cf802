import { randomUUID } from 'node:crypto'
import type { Computer } from '../computer/computer.ts'
import { ShapeError } from '../core/shape.ts'
import type { RunEvent } from './events.ts'
import type { Session } from './session.ts'

export interface QuestionAnswer {
  selected: string[]
  freeText?: string
  images?: unknown[]
}

export interface Decision {
  behavior: 'allow' | 'deny'
  scope: 'once' | 'session' | 'always'
}

type Kind = 'permission' | 'question'
type AnswerTo = { permission: Decision; question: QuestionAnswer }

/** What a phone's list of waiting requests shows. */
interface Item {
  id: string
  v: 1
  revision: number
  kind: Kind
  state: 'pending' | 'resolved' | 'interrupted' | 'cancelled'
  at: number
  world: string
  sessionId: string
  runId: string
  label?: string
}

interface Ask {
  item: Item
  request: object
  settle(answer: never): void
}

/** Everything that the assistant waits for a person to decide, in all conversations. */
export class Asks {
  readonly #asks = new Map<string, Ask>()

  constructor(private readonly computer: Computer) {}

  /** Opens a request and waits for its answer, from whichever screen it comes. */
  async ask<K extends Kind>(kind: K, request: object, session: Session): Promise<AnswerTo[K]> {
    const run = session.run!
    let id = ''
    const answer = new Promise<AnswerTo[K]>((settle) => {
      const { world, id: sessionId, title } = session
      id = this.raise(
        kind,
        request,
        { world, sessionId, runId: run.id, ...(title && { label: title }) },
        settle,
      )
    })
    const isPermission = kind === 'permission'
    if (isPermission) run.emit({ type: 'permission-asked' })
    run.emit(askEvent(this.#asks.get(id)!))
    try {
      return await run.unlessStopped(answer)
    } finally {
      run.emit({ type: 'ask-answered', [isPermission ? 'permissionId' : 'questionId']: id })
      if (isPermission) run.emit({ type: 'permission-resolved' })
    }
  }

  /** Puts a request on the list; no turn needs to be under way. */
  raise(
    kind: Kind,
    request: object,
    origin: Pick<Item, 'world' | 'sessionId' | 'runId' | 'label'>,
    settle: Ask['settle'] = () => {},
  ) {
    const id = randomUUID()
    const at = this.computer.clock.now()
    const item: Item = { id, v: 1, revision: 0, kind, state: 'pending', at, ...origin }
    this.#asks.set(id, { item, request, settle })
    this.#change(id, 'pending')
    return id
  }

  /** Hands over an answer; false when nobody waits for it any more. */
  answer(id: string, kind: Kind, answer: Decision | QuestionAnswer) {
    const ask = this.#asks.get(id)
    if (ask?.item.kind !== kind) throw new ShapeError(`nobody asked the ${kind} ${id}`)
    if (ask.item.state !== 'pending') return false
    this.#change(id, 'resolved')
    ask.settle(answer as never)
    return true
  }

  /** A new message of the user takes the place of an answer. */
  skipQuestions({ run }: Session) {
    for (const { item } of this.#asks.values())
      if (item.runId === run?.id && item.kind === 'question')
        this.answer(item.id, 'question', { selected: [] })
  }

  interrupt(runId: string) {
    for (const { item } of this.#asks.values())
      if (item.runId === runId && item.state === 'pending') this.#change(item.id, 'interrupted')
  }

  /** Takes the notice of an interrupted task off the list. */
  dismiss(id: string) {
    if (this.#asks.get(id)?.item.state !== 'interrupted') return false
    this.#change(id, 'cancelled')
    return true
  }

  get(id: string) {
    return this.#asks.get(id)
  }

  /** What a person still has to look at, newest first. */
  get items() {
    return [...this.#asks.values()]
      .map(({ item }) => item)
      .filter(({ state }) => state === 'pending' || state === 'interrupted')
      .sort((a, b) => b.at - a.at)
  }

  /** The requests of a turn that are open, for somebody who joins it. */
  openIn(runId: string) {
    return [...this.#asks.values()]
      .filter(({ item }) => item.runId === runId && item.state === 'pending')
      .map(askEvent)
  }

  #change(id: string, state: Item['state']) {
    const ask = this.#asks.get(id)!
    ask.item = { ...ask.item, state, revision: ask.item.revision + 1 }
    this.computer.notify('__attention__', { ...ask.item, host: this.computer.device })
    this.computer.attention({ ...ask.item })
  }
}

const askEvent = ({ item, request }: Ask): RunEvent =>
  item.kind === 'permission'
    ? { type: 'permission-ask', permissionId: item.id, request }
    : { type: 'question-ask', questionId: item.id, request }
