import { Listeners } from '#shared/Listeners.ts'

/** A map whose readers hear of every change. */
export class ObservableMap<Key, Value> {
  readonly #rows = new Map<Key, Value>()
  readonly #listeners = new Listeners()
  #version = 0

  readonly subscribe = this.#listeners.add
  readonly snapshot = () => this.#version

  get = (key: Key) => this.#rows.get(key)

  /** Without a value the row goes. */
  set(key: Key, value?: Value) {
    if (value === undefined ? !this.#rows.delete(key) : Object.is(this.#rows.get(key), value)) return
    if (value !== undefined) this.#rows.set(key, value)
    this.#version++
    this.#listeners.tell()
  }
}
