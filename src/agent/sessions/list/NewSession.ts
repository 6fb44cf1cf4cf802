import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord, readRows } from '#shared/records.ts'

interface Begun {
  id: string
  cwd: string
  /** Its first message is on its way, and lists will have it. */
  isSent?: boolean
}

const mostBegun = 50

/**
 * Remembers the conversations that were begun in the folders of a computer, the last one first. Until something is sent
 * there no list has them, and what was typed would be lost with the page.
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
    this.#write([{ id, cwd }, ...this.#read()].slice(0, mostBegun))
    return id
  }

  /** The id of a conversation that was begun in this folder and in which nothing was sent yet, or of another. */
  resume = (cwd: string) =>
    this.#read().find((begun) => begun.cwd === cwd && !begun.isSent)?.id ?? this.begin(cwd)

  /** The first message of a conversation has left, or has come back. */
  note(id: string, isSent: boolean) {
    const begun = this.#read()
    const noted = begun.find((one) => one.id === id)
    if (noted) this.#write([{ ...noted, isSent }, ...begun.filter((one) => one !== noted)])
  }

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
    ? { id: value.id, cwd: value.cwd, ...(value.isSent === true && { isSent: true }) }
    : undefined
