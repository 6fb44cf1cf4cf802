import { Listeners } from './Listeners.ts'

/** Holds a view that only its owner's methods change. The view keeps its identity until something differs. */
export abstract class Store<View extends object> {
  #view: View
  readonly #listeners = new Listeners()
  readonly subscribe = this.#listeners.add

  constructor(view: View) {
    this.#view = view
  }

  snapshot = () => this.#view

  protected change(changes: Partial<View>) {
    const names = Object.keys(changes) as (keyof View)[]
    if (names.every((name) => Object.is(changes[name], this.#view[name]))) return
    this.#view = { ...this.#view, ...changes }
    this.#listeners.tell()
  }
}
