import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

/** What somebody has filled in and not sent yet: it outlives the app, and goes with the account. */
export class KeptForm {
  readonly #key: string

  constructor(
    private readonly store: KeyValueStore,
    me: string,
    name: string,
  ) {
    this.#key = `tovra.im.form.${JSON.stringify([me, name])}`
  }

  read(): Record<string, unknown> {
    const kept = parseJson(this.store.get(this.#key) ?? '')
    return isRecord(kept) ? kept : {}
  }

  /** A form in which nothing is filled in leaves nothing behind. */
  write(fields: Record<string, string | readonly string[]>) {
    const isEmpty = Object.values(fields).every(({ length }) => length === 0)
    if (isEmpty) this.store.remove(this.#key)
    else this.store.set(this.#key, JSON.stringify(fields))
  }
}
