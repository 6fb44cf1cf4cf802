import { Listeners } from '#shared/Listeners.ts'

/** The state behind a form; each change makes a new record of it. */
export class FormStore<State extends object> {
  #state: State
  readonly #listeners = new Listeners()

  constructor(initial: State) {
    this.#state = initial
  }

  readonly subscribe = this.#listeners.add
  readonly snapshot = () => this.#state

  protected set(change: Partial<State>) {
    this.#state = { ...this.#state, ...change }
    this.#listeners.tell()
  }
}
