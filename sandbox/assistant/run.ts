import type { RunEvent } from './events.ts'
import { leanResult } from './lean.ts'

type Listener = (event: RunEvent) => void

/** Unwinds whatever a turn is doing when the user stops it. */
export class Stopped extends Error {}

/** One turn of the assistant as others see it: who follows its events, and whether it still goes on. */
export class Run {
  /** What somebody has to hear first who joins in the middle. */
  soFar: () => RunEvent[] = () => []
  readonly ended: Promise<void>
  readonly #followers = new Set<Listener>()
  readonly #stopped: Promise<never>
  #stop!: (reason: Stopped) => void
  #end!: () => void

  constructor(readonly id: string) {
    this.ended = new Promise((resolve) => {
      this.#end = resolve
    })
    this.#stopped = new Promise((_, reject) => {
      this.#stop = reject
    })
    this.#stopped.catch(() => {})
  }

  /** Tells everything from now on, and ends with the turn. Turns go on when nobody listens. */
  follow(listener: Listener, lean: boolean) {
    const tell: Listener = (event) => listener(lean ? leanEvent(event) : event)
    for (const event of this.soFar()) tell(event)
    this.#followers.add(tell)
    return this.ended
  }

  emit(event: RunEvent) {
    for (const tell of this.#followers) tell(event)
  }

  stop() {
    this.#stop(new Stopped())
  }

  /** The same promise, given up when the turn is stopped. */
  unlessStopped<Value>(promise: Promise<Value>) {
    return Promise.race([promise, this.#stopped])
  }

  end() {
    this.#end()
    this.#followers.clear()
  }
}

const leanEvent = (event: RunEvent): RunEvent =>
  event.type === 'tool-result' ? { ...event, result: leanResult(event.result) } : event
