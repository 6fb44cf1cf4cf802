import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord, readRows } from '#shared/records.ts'

interface Begun {
  id: string
  cwd: string
}

const mostFolders = 50

/**
 * Remembers the conversation that was begun last in each folder of a computer. Until something is sent in it no list has
 * it, and what was typed there would be lost with the page.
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
    const others = this.#read().filter((begun) => begun.cwd !== cwd)
    this.#write([{ id, cwd }, ...others].slice(0, mostFolders))
    return id
  }

  /** The same, or that of the one which was begun in this folder and hasn't been listed yet. */
  resume = (cwd: string) => this.#read().find((begun) => begun.cwd === cwd)?.id ?? this.begin(cwd)

  /** These aren't new any more, even when no list has them later on. */
  forget(ids: readonly string[]) {
    const begun = this.#read()
    const left = begun.filter(({ id }) => !ids.includes(id))
    if (left.length < begun.length) this.#write(left)
  }

  #write(begun: readonly Begun[]) {
    if (begun.length > 0) this.storage.set(this.#key, JSON.stringify(begun))
    else this.storage.remove(this.#key)
  }

  #read(): Begun[] {
    const begun = parseJson(this.storage.get(this.#key) ?? '')
    // It was a single one once.
    return readRows(isRecord(begun) ? [begun] : begun, readBegun)
  }
}

const readBegun = (value: unknown): Begun | undefined =>
  isRecord(value) && typeof value.id === 'string' && typeof value.cwd === 'string'
    ? { id: value.id, cwd: value.cwd }
    : undefined
