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

  /** The same, or that of the one which was begun in this folder and isn't listed yet. */
  resume(cwd: string, isListed: (id: string) => boolean): string {
    const begun = this.#read()
    const isIt = typeof begun.id === 'string' && begun.cwd === cwd && !isListed(begun.id)
    return isIt ? String(begun.id) : this.begin(cwd)
  }

  /** No list has it any more, but it isn't new either. */
  forget(id: string) {
    if (this.#read().id === id) this.storage.remove(this.#key)
  }

  #read(): Record<string, unknown> {
    const begun = parseJson(this.storage.get(this.#key) ?? '')
    return isRecord(begun) ? begun : {}
  }
}
