import { Listeners } from './Listeners.ts'

/** Holds a view that only its owner's methods change. The view keeps its identity until something differs. */
export abstract class Store<View extends object> {
  #view: View
  readonly #listeners = new Listeners()
  #unfollow: (() => void) | undefined

  constructor(view: View) {
    this.#view = view
  }

  /** For a store that follows something as long as somebody listens; the answer ends that. */
  protected whileHeard?(): () => void

  readonly subscribe = (listener: () => void) => {
    const stop = this.#listeners.add(listener)
    this.#unfollow ??= this.whileHeard?.()
    return () => {
      stop()
      if (this.#listeners.any()) return
      this.#unfollow?.()
      this.#unfollow = undefined
    }
  }

  snapshot = () => this.#view

  protected change(changes: Partial<View>) {
    const names = Object.keys(changes) as (keyof View)[]
    if (names.every((name) => Object.is(changes[name], this.#view[name]))) return
    this.#view = { ...this.#view, ...changes }
    this.#listeners.tell()
  }
}
