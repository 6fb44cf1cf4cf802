/*
 * Remembers two things across restarts: the time of the newest change seen, and the ids of
 * finished delegations tidied away. Storage is read once, on construction; after that the state in
 * memory leads and each change is written back. The filters below combine both marks with a
 * delegation's status and age to tell what to list and what to announce.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { Store } from '#shared/Store.ts'
import { type Delegation, endedWithin, isDelegationActive } from './delegation.ts'

const seenKey = 'tovra.ws.delegations.seenUpdatedAt'
const clearedKey = 'tovra.ws.delegations.clearedIds'
const formerKey = 'tovra.ws.delegations.seenAt'
const mostCleared = 200
const justFinishedMs = 2 * 60 * 60 * 1000

interface DelegationSeenState {
  /** The newest change of a delegation that somebody has seen. */
  seenAt: number
  /** Finished delegations that were tidied away, the last ones first. */
  clearedIds: readonly string[]
}

/** Which finished delegations the user has seen or tidied away on this phone. */
export class SeenDelegations extends Store<DelegationSeenState> {
  constructor(private readonly storage: KeyValueStore = keyValue) {
    storage.remove(formerKey)
    const cleared = parseJson(storage.get(clearedKey) ?? '')
    // A missing or unreadable number counts as 0, so nothing has been seen yet; list entries that
    // aren't filled strings are dropped.
    super({
      seenAt: Number(storage.get(seenKey)) || 0,
      clearedIds: Array.isArray(cleared) ? cleared.filter((id) => typeof id === 'string' && id !== '') : [],
    })
  }

  see(rows: readonly Delegation[]) {
    this.#keep({ seenAt: newestChange(rows, this.snapshot().seenAt) })
  }

  /**
   * Clearing counts as seeing too. With "x" cleared before, clearing "b" leaves ["b", "x"]; beyond
   * 200 the ids cleared longest ago fall out.
   */
  clear(finished: readonly Delegation[]) {
    const { clearedIds, seenAt } = this.snapshot()
    const fresh = finished.map(({ id }) => id).filter((id) => !clearedIds.includes(id))
    if (fresh.length === 0) return
    this.#keep({
      clearedIds: [...fresh, ...clearedIds].slice(0, mostCleared),
      seenAt: newestChange(finished, seenAt),
    })
  }

  /**
   * Changes may hold one field, so both are written from the merged snapshot, which must come
   * after the change.
   */
  #keep(changes: Partial<DelegationSeenState>) {
    this.change(changes)
    const { seenAt, clearedIds } = this.snapshot()
    this.storage.set(seenKey, String(seenAt))
    this.storage.set(clearedKey, JSON.stringify(clearedIds))
  }
}

/**
 * The mark can't go back: no rows, or older ones, leave seenAt as it was.
 */
const newestChange = (rows: readonly Delegation[], seenAt: number) =>
  Math.max(seenAt, ...rows.map(({ updatedAt }) => updatedAt))

export const notCleared = (rows: readonly Delegation[], { clearedIds }: DelegationSeenState) =>
  rows.filter(({ id }) => !clearedIds.includes(id))

/** Ended since the user last looked. */
export const isUnseen = (row: Delegation, seenAt: number) =>
  !isDelegationActive(row) && row.updatedAt > seenAt

export const justFinished = (rows: readonly Delegation[], seen: DelegationSeenState, now: number) =>
  notCleared(rows, seen).filter((row) => isUnseen(row, seen.seenAt) && endedWithin(row, justFinishedMs, now))

export const seenDelegations = new SeenDelegations()
