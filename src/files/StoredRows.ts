import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'

/** A list in the key-value store, read anew for each change: another window of the app may have written it. */
export class StoredRows<Row> {
  constructor(
    private readonly store: KeyValueStore,
    private readonly key: string,
    private readonly read: (value: unknown) => Row | undefined,
  ) {}

  list(): Row[] {
    const stored = parseJson(this.store.get(this.key) ?? '')
    return Array.isArray(stored) ? stored.flatMap((value) => this.read(value) ?? []) : []
  }

  change(edit: (rows: Row[]) => Row[]) {
    this.store.set(this.key, JSON.stringify(edit(this.list())))
  }

  clear() {
    this.store.remove(this.key)
  }
}
