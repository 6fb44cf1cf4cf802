/** So many tasks that went well make up for one that took too long. */
const enough = 8

interface Waiting {
  left: number
  go: () => void
}

/** Lets so many tasks run at a time. Of those that wait, the one with the least left goes first: a letter passes a film. */
export class Senders {
  /** Less than none when some of those at work are too many. */
  #free: number
  #waiting: readonly Waiting[] = []
  #count: number
  #well = 0

  constructor(private readonly most: number) {
    this.#free = most
    this.#count = most
  }

  /** Lets one less run from now on: a slow line brings nothing to its end when too many share it. */
  reduce() {
    this.#well = 0
    if (this.#count === 1) return
    this.#count--
    this.#free--
  }

  /** A task went well; after some of them one more runs again. */
  succeeded() {
    if (this.#count === this.most || ++this.#well < enough) return
    this.#well = 0
    this.#count++
    this.#next()
  }

  async run<T>(left: number, task: () => Promise<T>): Promise<T> {
    if (this.#free > 0) this.#free--
    else
      await new Promise<void>((go) => {
        this.#waiting = [...this.#waiting, { left, go }]
      })
    try {
      return await task()
    } finally {
      this.#next()
    }
  }

  #next() {
    const [first, ...others] = this.#waiting
    if (!first || this.#free < 0) return void this.#free++
    const next = others.reduce((least, one) => (one.left < least.left ? one : least), first)
    this.#waiting = this.#waiting.filter((one) => one !== next)
    next.go()
  }
}
