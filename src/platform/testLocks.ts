import type { Locks } from './locks.ts'

/** The locks of one browser in which a test has several windows open. */
export class TestLocks {
  readonly #held = new Map<string, Promise<void>>()

  /** One window with all that it holds. */
  open(): Locks & { close(): void } {
    const ends = new Set<() => void>()
    const take = (name: string) => {
      let letGo = () => {}
      const held = new Promise<void>((resolve) => {
        letGo = () => {
          if (this.#held.get(name) === held) this.#held.delete(name)
          ends.delete(letGo)
          resolve()
        }
      })
      this.#held.set(name, held)
      ends.add(letGo)
      return letGo
    }
    return {
      hold: async (name) => {
        while (this.#held.has(name)) await this.#held.get(name)
        return take(name)
      },
      holdIfFree: async (name) => (this.#held.has(name) ? undefined : take(name)),
      close: () => {
        for (const end of [...ends]) end()
      },
    }
  }
}
