/** Listeners of one kind. One that throws doesn't keep the others from hearing. */
export class Listeners<Args extends unknown[] = []> {
  readonly #listeners = new Set<(...args: Args) => void>()

  add = (listener: (...args: Args) => void) => {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  any = () => this.#listeners.size > 0

  tell(...args: Args) {
    for (const listener of [...this.#listeners]) quietly(() => listener(...args))
  }
}

/** Runs a callback of the app, whose failure is its own. */
export function quietly(callback: () => void) {
  try {
    callback()
  } catch (error) {
    console.error(error)
  }
}
