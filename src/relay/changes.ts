import { Listeners } from '#shared/Listeners.ts'

/** Counts the changes of an object that is no store itself, so that components can follow it. */
export class Changes {
  #count = 0
  readonly #listeners = new Listeners()

  readonly subscribe = this.#listeners.add
  readonly snapshot = () => this.#count

  tell() {
    this.#count++
    this.#listeners.tell()
  }
}
