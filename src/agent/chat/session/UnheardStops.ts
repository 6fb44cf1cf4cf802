import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord, readRows } from '#shared/records.ts'

interface Stop {
  runId: string
  /** What waits doesn't go on by itself afterwards. */
  holdQueue: boolean
  /** The order is on its way. */
  isLeaving?: boolean
}

/** Orders to stop a run of which the computer may not have heard. They outlive the page. */
export class UnheardStops {
  #stops: readonly Stop[]

  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
  ) {
    this.#stops = readRows(parseJson(storage.get(key) ?? ''), readStop)
  }

  /** The runs of which it surely hasn't. */
  get unheard() {
    return this.#stops.filter(({ isLeaving }) => !isLeaving).map(({ runId }) => runId)
  }

  get any() {
    return this.#stops.length > 0
  }

  begin(runId: string, holdQueue: boolean) {
    this.#change([...this.#without(runId), { runId, holdQueue, isLeaving: true }])
  }

  fail(runId: string) {
    this.#change(this.#stops.map((stop) => (stop.runId === runId ? { ...stop, isLeaving: false } : stop)))
  }

  settle(runId: string) {
    this.#change(this.#without(runId))
  }

  /** Hands out the order for the run that the computer works on; those for others are void by now. */
  take(runId: string) {
    const stop = this.#stops.find((known) => known.runId === runId && !known.isLeaving)
    this.#change(this.#stops.filter(({ isLeaving }) => isLeaving))
    return stop
  }

  #without = (runId: string) => this.#stops.filter((stop) => stop.runId !== runId)

  #change(stops: readonly Stop[]) {
    this.#stops = stops
    if (stops.length > 0) this.storage.set(this.key, JSON.stringify(stops))
    else this.storage.remove(this.key)
  }
}

const readStop = (value: unknown): Stop | undefined =>
  isRecord(value) && typeof value.runId === 'string'
    ? { runId: value.runId, holdQueue: value.holdQueue === true }
    : undefined
