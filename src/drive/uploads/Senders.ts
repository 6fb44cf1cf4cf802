interface Waiting {
  left: number
  go: () => void
}

/** Lets so many tasks run at a time. Of those that wait, the one with the least left goes first: a letter passes a film. */
export class Senders {
  #free: number
  #waiting: readonly Waiting[] = []

  constructor(count: number) {
    this.#free = count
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
    if (!first) return void this.#free++
    const next = others.reduce((least, one) => (one.left < least.left ? one : least), first)
    this.#waiting = this.#waiting.filter((one) => one !== next)
    next.go()
  }
}
