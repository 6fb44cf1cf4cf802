import { type Clock, sleep } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Locks } from '#platform/locks.ts'
import { parseJson } from '#shared/json.ts'
import { readRows } from '#shared/records.ts'
import type { CallSaveEntry } from './CallSaveEntry.ts'
import { readCallSaveEntry } from './readCallSaveEntry.ts'

const prefix = 'tovra.callSave.'
/** What another window wrote last may arrive only after it has let go. */
const settleMs = 1000
/** Under this ending lies what couldn't be read. */
const asideEnd = '.unreadable'
const lockOf = (callId: string) => `tovra-call|${callId}`

interface Held {
  entry: CallSaveEntry
  letGo: Promise<() => void>
}

/**
 * The calls that wait for their computer, a list for each account. All windows of the app share the lists; each call is
 * looked after by the one that holds its lock, for only that one may have its recording.
 */
export class CallLedger {
  readonly #own = new Map<string, Held>()
  /** Another window may write them back, having read the list before. */
  readonly #dropped = new Set<string>()
  readonly #awaited = new Set<string>()

  constructor(
    private readonly store: KeyValueStore,
    private readonly locks: Locks,
    private readonly clock: Clock,
  ) {}

  /** The calls that this window looks after. */
  entries = (account: string): CallSaveEntry[] =>
    [...this.#own.values()].flatMap(({ entry }) => (entry.account === account ? entry : []))

  find = (callId: string) => this.#own.get(callId)?.entry

  add(entry: CallSaveEntry) {
    this.#own.set(entry.callId, { entry, letGo: this.locks.hold(lockOf(entry.callId)) })
  }

  drop({ callId }: Pick<CallSaveEntry, 'callId'>) {
    this.#dropped.add(callId)
    void this.#own.get(callId)?.letGo.then((letGo) => letGo())
    this.#own.delete(callId)
  }

  /** Writes what this window knows into the list of now; false when the phone refuses. */
  write(account: string): boolean {
    const key = prefix + account
    const own = this.entries(account)
    const stored = this.#stored(account) ?? this.#layAside(key)
    if (!stored) return false
    const rows = [
      ...stored.map((row) => this.find(row.callId) ?? row),
      ...own.filter(({ callId }) => !stored.some((row) => row.callId === callId)),
    ]
    // Only a write proves that the phone keeps anything at all.
    const isKept = this.store.set(key, JSON.stringify(rows))
    if (rows.length === 0) this.store.remove(key)
    return isKept
  }

  /** What can't be read may still name recordings: as long as it lies there, none counts as unknown. */
  #layAside(key: string): CallSaveEntry[] | undefined {
    const text = this.store.get(key) ?? ''
    const before = this.store.get(key + asideEnd)
    const isThere =
      before?.endsWith(text) || this.store.set(key + asideEnd, `${before ?? 'unreadable'}\n${text}`)
    return isThere ? [] : undefined
  }

  /** For an account that was deleted. */
  forgetUnreadable = (account: string) => this.store.remove(prefix + account + asideEnd)

  /**
   * Takes over the calls that nobody looks after. Those of another window follow when it is closed: `onLater` tells of
   * each.
   */
  async takeOver(account: string, onLater: () => void) {
    await Promise.all(
      this.#left(account).map(async ({ callId }) => {
        this.#awaited.add(callId)
        const letGo = await this.locks.holdIfFree(lockOf(callId))
        if (letGo) this.#take(account, callId, letGo)
        else void this.#takeLater(account, callId, onLater)
      }),
    )
  }

  /** Another window has written its list: the calls in it follow when that is closed, `onLater` tells of each. */
  heedOthers(writtenKey: string | undefined, account: string, onLater: () => void) {
    if (writtenKey !== prefix + account) return
    for (const { callId } of this.#left(account)) {
      this.#awaited.add(callId)
      void this.#takeLater(account, callId, onLater)
    }
  }

  /** Those for which this window neither cares nor waits. */
  #left = (account: string) =>
    (this.#stored(account) ?? []).filter(({ callId }) => !this.#own.has(callId) && !this.#awaited.has(callId))

  async #takeLater(account: string, callId: string, onLater: () => void) {
    const letGo = await this.locks.hold(lockOf(callId))
    await sleep(settleMs, this.clock)
    if (this.#take(account, callId, letGo)) onLater()
  }

  #take(account: string, callId: string, letGo: () => void) {
    this.#awaited.delete(callId)
    const entry = this.#stored(account)?.find((row) => row.callId === callId)
    if (entry) this.#own.set(callId, { entry, letGo: Promise.resolve(letGo) })
    else letGo()
    return entry !== undefined
  }

  /** The ids of all calls of all accounts; nothing when a list can't be read. */
  allCalls = (): Set<string> | undefined => {
    const ids = new Set(this.#own.keys())
    for (const key of this.store.keys()) {
      if (!key.startsWith(prefix)) continue
      const rows = this.#stored(key.slice(prefix.length))
      if (!rows) return undefined
      for (const { callId } of rows) ids.add(callId)
    }
    return ids
  }

  /** Nothing when what is stored is no list. */
  #stored(account: string): CallSaveEntry[] | undefined {
    const text = this.store.get(prefix + account)
    const rows = text === undefined ? [] : parseJson(text)
    if (!Array.isArray(rows)) return undefined
    return readRows(rows, (row) => readCallSaveEntry(row, account)).filter(
      ({ callId }) => !this.#dropped.has(callId),
    )
  }
}
