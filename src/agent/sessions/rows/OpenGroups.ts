import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { Store } from '#shared/Store.ts'
import { type PinnedGroups, type ProjectGroup, projectGroupKey } from './projectGroups.ts'
import { type SessionListRow, sessionFolders } from './sessionListRow.ts'

const openPrefix = 'tovra.code.projectGroups.v1:'
const pinsPrefix = 'tovra.code.projectPins.v1:'
export const groupKeyPrefixes = [openPrefix, pinsPrefix]
const most = 200

type Keys = ReadonlySet<string>

/** Groups that are open without having been opened. */
interface ForcedGroups {
  /** Names the reason. What the user closed of them stays closed as long as it is the same. */
  reason: string
  keys: Keys
}

interface View {
  /** What the user has opened. */
  remembered: Keys
  pinned: PinnedGroups
  /** What the user has closed of the groups that were open by themselves. */
  closed: ForcedGroups
}

/** Which project groups of a computer are open and which are pinned, as this phone keeps it for the account. */
export class OpenGroups extends Store<View> {
  readonly #openKey: string
  readonly #pinsKey: string

  constructor(
    account: string,
    device: string,
    private readonly storage: KeyValueStore = keyValue,
    private readonly clock: Pick<Clock, 'now'> = systemClock,
  ) {
    const openKey = `${openPrefix}${account}|${device}`
    const pinsKey = `${pinsPrefix}${account}|${device}`
    super({
      remembered: new Set(readList(storage, openKey).filter(isKey)),
      pinned: new Map(readList(storage, pinsKey).filter(isPin)),
      closed: { reason: '', keys: new Set() },
    })
    this.#openKey = openKey
    this.#pinsKey = pinsKey
  }

  toggle(key: string, forced: ForcedGroups) {
    const { closed, remembered } = this.snapshot()
    const isOpen = openGroups(this.snapshot(), forced).has(key)
    if (!forced.keys.has(key)) {
      const others = [...remembered].filter((other) => other !== key)
      return this.#remember(isOpen ? others : [...others, key])
    }
    const keys = new Set(closed.reason === forced.reason ? closed.keys : [])
    if (isOpen) keys.add(key)
    else keys.delete(key)
    this.change({ closed: { reason: forced.reason, keys } })
  }

  openOnly = (key: string) => this.#remember([key])

  collapseAll = () => this.#remember([])

  /** One that is pinned later stands above the others. */
  togglePin(key: string) {
    const pinned = new Map(this.snapshot().pinned)
    if (!pinned.delete(key)) pinned.set(key, this.clock.now())
    const kept = [...pinned].slice(-most)
    this.change({ pinned: new Map(kept) })
    this.storage.set(this.#pinsKey, JSON.stringify(kept))
  }

  #remember(keys: readonly string[]) {
    const kept = keys.slice(-most)
    this.change({ remembered: new Set(kept) })
    this.storage.set(this.#openKey, JSON.stringify(kept))
  }
}

function readList(storage: KeyValueStore, key: string): unknown[] {
  const list = parseJson(storage.get(key) ?? '')
  return Array.isArray(list) ? list : []
}

/** Sessions without a folder stand in a group whose key is empty. */
const isKey = (key: unknown): key is string => typeof key === 'string'

const isPin = (pin: unknown): pin is [string, number] =>
  Array.isArray(pin) && isKey(pin[0]) && Number.isFinite(pin[1])

export function openGroups({ remembered, closed }: View, forced: ForcedGroups): Keys {
  const isClosed = (key: string) => closed.reason === forced.reason && closed.keys.has(key)
  return new Set([...remembered, ...forced.keys].filter((key) => !isClosed(key)))
}

/** A session whose groups open by themselves; its folder counts while its row isn't there. */
export interface OpenedSession {
  id: string
  cwd?: string
}

interface Shown {
  /** What is searched for; empty without a search. */
  query: string
  groups: readonly ProjectGroup[]
  rows: readonly SessionListRow[]
  /** The conversation that was open last. */
  opened?: OpenedSession
}

/** A search opens all groups that it leaves; without one the conversation that was open last can be seen. */
export function forcedGroups({ query, groups, rows, opened }: Shown): ForcedGroups {
  if (query) return { reason: `q:${query}`, keys: new Set(groups.map(({ key }) => key)) }
  if (!opened) return { reason: '', keys: new Set() }
  const row = rows.find(({ id }) => id === opened.id)
  const folders = row ? sessionFolders(row) : opened.cwd ? [opened.cwd.trim()] : []
  const keys = new Set(folders.map(projectGroupKey))
  return { reason: `s:${JSON.stringify([opened.id, ...keys])}`, keys }
}

/** How many sessions stand in no open group. */
export function hiddenRowCount(groups: readonly ProjectGroup[], open: Keys): number {
  const ids = (some: readonly ProjectGroup[]) =>
    new Set(some.flatMap(({ sessions }) => sessions.map(({ id }) => id)))
  return ids(groups).size - ids(groups.filter(({ key }) => open.has(key))).size
}
