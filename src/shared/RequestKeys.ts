import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from './json.ts'
import { isRecord } from './records.ts'
import { sha256Hex } from './sha256.ts'

const prefix = 'tovra.request.'

/** What is to happen once: the account, then all that tells it from everything else that the account ever does. */
export type OnceOnly = readonly [account: string, ...what: unknown[]]

interface Kept {
  key: string
  /** Tells another content from this one. */
  digest: string
  isDone: boolean
}

export interface KeyedRequest extends Pick<Kept, 'isDone' | 'key'> {
  /** It has been done, and isn't to be done again before `settle`, for it is a part of something larger. */
  done(): void
  /** The answer is certain: the next request is another one, even for the same. */
  settle(): void
}

interface Surroundings {
  store?: KeyValueStore
  mint?: () => string
}

/**
 * Names each request by a key, so that its receiver knows a second try from a second wish: the same with the same
 * content has the same key until the answer is certain, however often the app is started meanwhile.
 */
export class RequestKeys {
  /** Also holds what a full phone doesn't store. */
  readonly #kept = new Map<string, Kept>()
  readonly #store: KeyValueStore
  readonly #mint: () => string

  constructor({ store = keyValue, mint = randomId }: Surroundings = {}) {
    this.#store = store
    this.#mint = mint
  }

  /** Whether an earlier request for this is still open, with this content or with another. */
  async open(what: OnceOnly, content?: unknown): Promise<'same' | 'other' | undefined> {
    const [name, digest] = await Promise.all([nameOf(what), digestOf(content)])
    const known = this.#read(name)
    return known && (known.digest === digest ? 'same' : 'other')
  }

  async begin(what: OnceOnly, content?: unknown): Promise<KeyedRequest> {
    const [name, digest] = await Promise.all([nameOf(what), digestOf(content)])
    const known = this.#read(name)
    const kept = known?.digest === digest ? known : { key: this.#mint(), digest, isDone: false }
    this.#write(name, kept)
    const isLatest = () => this.#read(name)?.key === kept.key
    return {
      ...kept,
      done: () => void (isLatest() && this.#write(name, { ...kept, isDone: true })),
      settle: () => void (isLatest() && this.#remove(name)),
    }
  }

  /** It turned out what came of it. */
  forget = async (what: OnceOnly) => this.#remove(await nameOf(what))

  #read(name: string): Kept | undefined {
    const held = this.#kept.get(name)
    const stored = parseJson(this.#store.get(name) ?? '')
    if (held || !isRecord(stored)) return held
    const { key, digest, isDone } = stored
    if (typeof key !== 'string' || typeof digest !== 'string') return undefined
    return { key, digest, isDone: isDone === true }
  }

  #write(name: string, kept: Kept) {
    if (this.#store.set(name, JSON.stringify(kept))) this.#kept.delete(name)
    else this.#kept.set(name, kept)
  }

  #remove(name: string) {
    this.#kept.delete(name)
    this.#store.remove(name)
  }
}

const nameOf = async ([account, ...what]: OnceOnly) =>
  prefix + JSON.stringify([account, await digestOf(what)])

/** A page that may not compute it, as on plain http, keeps the text itself. */
export async function digestOf(value: unknown) {
  const text = JSON.stringify(value) ?? ''
  return sha256Hex(new TextEncoder().encode(text).buffer).catch(() => text)
}

export const requestKeys = new RequestKeys()
