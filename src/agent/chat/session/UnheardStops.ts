import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, readRows } from '#shared/records.ts'

/** Runs that the user stopped, and of which the computer may not have heard that. They outlive the page. */
export class UnheardStops {
  #runIds: readonly string[]
  /** The order is on its way. */
  readonly #leaving = new Set<string>()

  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
  ) {
    this.#runIds = readRows(parseJson(storage.get(key) ?? ''), filledText)
  }

  /** The runs of which it surely hasn't. */
  get unheard() {
    return this.#runIds.filter((runId) => !this.#leaving.has(runId))
  }

  get any() {
    return this.#runIds.length > 0
  }

  begin(runId: string) {
    this.#leaving.add(runId)
    this.#change([...this.#without(runId), runId])
  }

  fail(runId: string) {
    this.#leaving.delete(runId)
  }

  settle(runId: string) {
    this.#leaving.delete(runId)
    this.#change(this.#without(runId))
  }

  /** Whether the run that the computer works on is one of them; orders for others are void by now. */
  take(runId: string) {
    const { unheard } = this
    this.#change(this.#runIds.filter((known) => !unheard.includes(known)))
    return unheard.includes(runId)
  }

  #without = (runId: string) => this.#runIds.filter((known) => known !== runId)

  #change(runIds: readonly string[]) {
    this.#runIds = runIds
    if (runIds.length > 0) this.storage.set(this.key, JSON.stringify(runIds))
    else this.storage.remove(this.key)
  }
}
