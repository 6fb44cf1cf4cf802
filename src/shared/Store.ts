import { Listeners } from './Listeners.ts'
import { sameJson } from './sameJson.ts'

/** Holds a view that only its owner's methods change. The view keeps its identity until something differs. */
export abstract class Store<View extends object> {
  #view: View
  readonly #listeners = new Listeners()
  #unfollow: (() => void) | undefined
  /** Whoever read it has gone elsewhere, and must be told there what can't wait. */
  protected isLeft = false

  constructor(view: View) {
    this.#view = view
  }

  /** For a store that follows something as long as somebody listens; the answer ends that. */
  protected whileHeard?(): () => void

  readonly subscribe = (listener: () => void) => {
    const stop = this.#listeners.add(listener)
    this.isLeft = false
    this.#unfollow ??= this.whileHeard?.()
    return () => {
      stop()
      if (this.#listeners.any()) return
      this.isLeft = true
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

  /** Changes what was loaded once more: a part that says what it said before stays the same object. */
  protected takeLoaded(changes: Partial<View>) {
    const renewed = { ...changes }
    for (const name of Object.keys(changes) as (keyof View)[])
      if (sameJson(listed(this.#view[name]), listed(changes[name]))) renewed[name] = this.#view[name]
    this.change(renewed)
  }
}

const listed = (part: unknown) => (part instanceof Map || part instanceof Set ? [...part] : part)
