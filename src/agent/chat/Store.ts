/** Holds a view that only its own methods change; its identity stays until something changes. */
export abstract class Store<View extends object> {
  #view: View
  readonly #listeners = new Set<() => void>()

  constructor(view: View) {
    this.#view = view
  }

  snapshot = () => this.#view

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => {
      this.#listeners.delete(listener)
    }
  }

  protected change(changes: Partial<View>) {
    const names = Object.keys(changes) as (keyof View)[]
    if (names.every((name) => Object.is(changes[name], this.#view[name]))) return
    this.#view = { ...this.#view, ...changes }
    for (const listener of [...this.#listeners]) listener()
  }
}
