import { tr } from '#i18n/locale.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { ImApiResult } from '#relay/http/imApi.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { sha256Hex } from '#shared/sha256.ts'
import { isForwardConfirmed } from './forwardReplies.ts'

const recordPrefix = 'tovra.forward.pending.'

type Post = (bodyWithId: object) => Promise<ImApiResult>

/** One part of a forward for as long as it isn't finished. */
interface Entry {
  id: string
  body: object
  confirmed: boolean
  /** Where the phone remembers it. */
  record?: { key: string; bodyHash: string }
}

interface Pending {
  id: string
  bodyHash: string
  confirmed: boolean
}

function readPending(text: string | undefined): Pending | undefined {
  const value = parseJson(text ?? '')
  if (!isRecord(value) || typeof value.id !== 'string' || typeof value.bodyHash !== 'string') return undefined
  return { id: value.id, bodyHash: value.bodyHash, confirmed: value.confirmed === true }
}

/** Nothing where the page may not compute it, as on plain http. */
export async function sha256TextHex(text: string): Promise<string | undefined> {
  try {
    return await sha256Hex(new TextEncoder().encode(text).buffer)
  } catch {
    return undefined
  }
}

interface Surroundings {
  store?: KeyValueStore
  hash?: (text: string) => Promise<string | undefined>
}

/**
 * Gives each part of a forward one id, however often it is tried, so that the relay never delivers it twice. What isn't
 * finished outlives the app: whoever sends the same again is asked first.
 */
export class ForwardLedger {
  readonly #entries = new Map<string, Entry>()
  readonly #store: KeyValueStore
  readonly #hash: (text: string) => Promise<string | undefined>

  constructor(
    private readonly recover: (bodyChanged: boolean) => Promise<boolean>,
    private readonly isCurrent: () => boolean = () => true,
    { store = keyValue, hash = sha256TextHex }: Surroundings = {},
  ) {
    this.#store = store
    this.#hash = hash
  }

  /** The key names the part; a later try sends what the first one did. */
  async send(key: string, body: object, post: Post): Promise<ImApiResult> {
    if (!this.isCurrent()) return signInChanged()
    const entry = this.#entries.get(key) ?? (await this.#begin(key, body))
    if (!this.isCurrent()) return signInChanged()
    if (!entry) return { error: 'forward_recovery_required' }
    if (entry.confirmed) return { ok: { ok: true } }
    const reply = await post({ ...entry.body, id: entry.id })
    if (isForwardConfirmed(reply)) this.#confirm(entry)
    else if (reply.ok) return { error: 'Response not confirmed' }
    return reply
  }

  /** Nothing when the user doesn't want to go on with an earlier forward. */
  async #begin(key: string, body: object): Promise<Entry | undefined> {
    const [keyHash, bodyHash] = await Promise.all([this.#hash(key), this.#hash(JSON.stringify(body))])
    const record = keyHash && bodyHash ? { key: recordPrefix + keyHash, bodyHash } : undefined
    const known = record && readPending(this.#store.get(record.key))
    const isChanged = known !== undefined && known.bodyHash !== bodyHash
    if (known && !(await this.recover(isChanged))) return undefined
    if (!this.isCurrent()) return undefined
    const earlier = isChanged ? undefined : known
    const entry: Entry = {
      id: earlier?.id ?? crypto.randomUUID(),
      body: { ...body },
      confirmed: earlier?.confirmed ?? false,
      ...(record && { record }),
    }
    this.#entries.set(key, entry)
    this.#remember(entry)
    return entry
  }

  #remember({ confirmed, id, record }: Entry) {
    if (!record) return
    const pending: Pending = { id, bodyHash: record.bodyHash, confirmed }
    this.#store.set(record.key, JSON.stringify(pending))
  }

  #confirm(entry: Entry) {
    entry.confirmed = true
    // Another window may have begun the same anew.
    const known = entry.record && readPending(this.#store.get(entry.record.key))
    if (known?.id === entry.id) this.#remember(entry)
  }

  /** The whole forward has succeeded: the same may be sent again. */
  finishConfirmed() {
    for (const [key, { confirmed, record }] of this.#entries) {
      if (!confirmed) continue
      this.#entries.delete(key)
      if (record) this.#store.remove(record.key)
    }
  }
}

const signInChanged = () => ({ error: tr('登录账号已切换，消息未发送'), status: 401 })

/** Forgets the forwards that nobody has finished. */
export function forgetPendingForwards(store: KeyValueStore = keyValue) {
  for (const key of store.keys()) if (key.startsWith(recordPrefix)) store.remove(key)
}
