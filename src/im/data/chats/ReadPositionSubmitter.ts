import { isSeq } from '#shared/im/quotes.ts'

interface Flight {
  seq: number
  version: number
  /** The furthest place that waits for its end: it goes next, without those before it. */
  next: number
  done: Promise<boolean>
}

/** Tells the relay how far conversations were read: one request at a time for each, never back, the last place last. */
export class ReadPositionSubmitter {
  readonly #confirmed = new Map<string, number>()
  readonly #flights = new Map<string, Flight>()
  readonly #versions = new Map<string, number>()

  constructor(private readonly send: (conv: string, seq: number) => Promise<boolean>) {}

  /** True when the relay knows. */
  submit = async (conv: string, place: number): Promise<boolean> => {
    if (!conv || !isSeq(place)) return false
    const version = this.#version(conv)
    let seq = place
    while (version === this.#version(conv)) {
      if (seq <= (this.#confirmed.get(conv) ?? 0)) return true
      const flight = this.#flights.get(conv)
      if (!flight) return this.#fly(conv, seq, () => this.send(conv, seq))
      if (seq <= flight.seq && flight.version === version) return flight.done
      flight.next = Math.max(seq, flight.next)
      await flight.done
      seq = flight.next
    }
    return false
  }

  /** Forgets what the relay knows, so that the same place can be told again. */
  reset(conv: string) {
    this.#versions.set(conv, this.#version(conv) + 1)
    this.#confirmed.delete(conv)
  }

  /** Does something else with the conversation between two requests; those that were asked for before are dropped. */
  runExclusive = async (conv: string, action: () => Promise<boolean>): Promise<boolean> => {
    this.reset(conv)
    const version = this.#version(conv)
    const earlier = this.#flights.get(conv)?.done
    return this.#fly(conv, 0, async () => {
      await earlier
      return version === this.#version(conv) && action()
    })
  }

  #version = (conv: string) => this.#versions.get(conv) ?? 0

  #fly(conv: string, seq: number, action: () => Promise<boolean>) {
    const version = this.#version(conv)
    const run = async () => {
      const isDone = await action().catch(() => false)
      if (isDone && version === this.#version(conv))
        this.#confirmed.set(conv, Math.max(seq, this.#confirmed.get(conv) ?? 0))
      if (this.#flights.get(conv) === flight) this.#flights.delete(conv)
      return isDone
    }
    const flight: Flight = { seq, version, next: 0, done: Promise.resolve().then(run) }
    this.#flights.set(conv, flight)
    return flight.done
  }
}
