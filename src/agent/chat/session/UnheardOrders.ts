import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, readRows } from '#shared/records.ts'

/** What the user wanted to end, by its id, where the computer may not have heard of that. It outlives the page. */
export class UnheardOrders {
  #ids: readonly string[]
  /** The order is on its way. */
  readonly #leaving = new Set<string>()

  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
  ) {
    this.#ids = this.#stored()
  }

  /** Those of which it surely hasn't. */
  get unheard() {
    return this.#ids.filter((id) => !this.#leaving.has(id))
  }

  get any() {
    return this.#ids.length > 0
  }

  begin(id: string) {
    this.#leaving.add(id)
    this.#change((ids) => [...without(ids, id), id])
  }

  fail(id: string) {
    this.#leaving.delete(id)
  }

  settle(id: string) {
    this.#leaving.delete(id)
    this.#change((ids) => without(ids, id))
  }

  /** Whether the run that the computer works on is one of them; orders for others are void by now. */
  take(runId: string) {
    const { unheard } = this
    this.#change((ids) => ids.filter((known) => !unheard.includes(known)))
    return unheard.includes(runId)
  }

  #stored = () => readRows(parseJson(this.storage.get(this.key) ?? ''), filledText)

  /** Other windows of the app have theirs in the same place. */
  #change(edit: (ids: readonly string[]) => readonly string[]) {
    this.#ids = edit(this.#ids)
    const stored = edit(this.#stored())
    if (stored.length > 0) this.storage.set(this.key, JSON.stringify(stored))
    else this.storage.remove(this.key)
  }
}

const without = (ids: readonly string[], id: string) => ids.filter((known) => known !== id)
