import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

/**
 * Remembers the conversation that was begun last on a computer. Until something is sent in it no list has it, and what
 * was typed there would be lost with the page.
 */
export class NewSession {
  readonly #key: string

  constructor(
    account: string,
    device: string,
    private readonly storage: KeyValueStore = keyValue,
  ) {
    this.#key = `tovra.code.newSession:${JSON.stringify([account, device])}`
  }

  /** The id for another conversation. */
  begin(cwd: string): string {
    const id = randomId()
    this.storage.set(this.#key, JSON.stringify({ id, cwd }))
    return id
  }

  /** The same, or that of the one which was begun in this folder and hasn't been listed yet. */
  resume(cwd: string): string {
    const begun = this.#read()
    const isIt = typeof begun.id === 'string' && begun.cwd === cwd
    return isIt ? String(begun.id) : this.begin(cwd)
  }

  /** These aren't new any more, even when no list has them later on. */
  forget(ids: readonly string[]) {
    if (ids.includes(String(this.#read().id))) this.storage.remove(this.#key)
  }

  #read(): Record<string, unknown> {
    const begun = parseJson(this.storage.get(this.#key) ?? '')
    return isRecord(begun) ? begun : {}
  }
}
