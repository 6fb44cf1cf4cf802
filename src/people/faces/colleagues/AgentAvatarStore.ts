/*
 * Keeps avatars in three places: a bounded map in memory, one small JSON value that is read
 * synchronously at the start, and a record per colleague that is read asynchronously. `ingest`
 * compares a list with memory, writes what changed to all three and tells the listeners. `of`
 * answers from memory at once; on a miss it starts reading the record, and the listeners hear if
 * that brought something. A record only fills a gap: it is dropped if the relay has meanwhile said
 * that there is no avatar.
 */
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import { parseJson } from '#shared/json.ts'
import { Listeners } from '#shared/Listeners.ts'
import { filledText, isRecord } from '#shared/records.ts'

/** At most so many avatars with so many characters in all: a picture is a data URL. */
interface Limits {
  entries: number
  characters: number
}

const inMemory: Limits = { entries: 48, characters: 1_500_000 }
const whileHidden: Limits = { entries: 16, characters: 400_000 }
/** Read at the start, before anything is drawn. */
const atHand = { entries: 24, characters: 400_000, each: 32_768 }
const atHandKey = 'tovra.im.agentAvatars.v1'
/**
 * Older records beyond this number are deleted after a write, judged by their `at`.
 */
const mostRecords = 200

interface KeptAvatar {
  avatar: string
  at: number
}

interface Parts {
  small: KeyValueStore
  records: Pick<ValueStore<KeptAvatar>, 'clear' | 'delete' | 'get' | 'getAll' | 'keys' | 'set'>
  now: () => number
}

/**
 * The last known avatar of each AI colleague, an emoji or a picture as a data URL, for screens that haven't loaded the
 * colleague. Lists of the relay decide; what the phone has kept only fills in.
 */
export class AgentAvatarStore {
  /** Last used last. */
  readonly #avatars = new Map<string, string>()
  /** Of whom the relay has told since the start, and whether they have one. */
  readonly #told = new Map<string, boolean>()
  /**
   * Ids whose record is being read right now, so that repeated redraws don't start the same read
   * again.
   */
  readonly #asked = new Set<string>()
  /** How many components draw each. */
  readonly #drawn = new Map<string, number>()
  readonly #listeners = new Listeners()
  #version = 0

  constructor(private readonly parts: Parts) {
    // The order is oldest first, so the map starts out in the right order for `trim`.
    for (const [id, avatar] of this.#readAtHand()) this.#put(id, avatar)
  }

  subscribe = this.#listeners.add
  version = () => this.#version

  /** Keeps an avatar in memory while a component draws it: otherwise many large ones would push each other out for ever. */
  watch(colleagueId: string, listener: () => void) {
    const id = colleagueId.trim()
    const count = (step: number) => {
      const drawn = (this.#drawn.get(id) ?? 0) + step
      // An entry exists only while the count is above zero, because `trim` merely asks whether the
      // id is there.
      if (drawn > 0) this.#drawn.set(id, drawn)
      else this.#drawn.delete(id)
    }
    count(1)
    const stop = this.subscribe(listener)
    return () => {
      stop()
      count(-1)
    }
  }

  of(colleagueId: string): string | undefined {
    const id = colleagueId.trim()
    const avatar = this.#avatars.get(id)
    // Putting it again moves it to the end of the map, which makes it the last to be trimmed.
    if (avatar) this.#put(id, avatar)
    else if (id) void this.#lookUp(id)
    return avatar
  }

  /** Takes a list of colleagues from the relay; those that don't speak of an avatar keep theirs. */
  ingest(colleagues: readonly unknown[]) {
    const changed: [id: string, avatar: string | undefined][] = []
    for (const colleague of colleagues) {
      // A missing `avatar` says nothing and is skipped, while an empty one says that there is
      // none.
      if (!isRecord(colleague) || !Object.hasOwn(colleague, 'avatar')) continue
      const id = filledText(colleague.colleagueId) ?? filledText(colleague.id)
      if (!id) continue
      const told = filledText(colleague.avatar)
      const avatar = told?.trim() ? told : undefined
      const isNew = !this.#told.has(id)
      this.#told.set(id, avatar !== undefined)
      // The first word that somebody has no avatar goes through even if memory has none either,
      // since a record may still hold one that has to be deleted. An avatar that was trimmed from
      // memory counts as changed and is written again.
      if (this.#avatars.get(id) === avatar && (avatar || !isNew)) continue
      if (avatar) this.#put(id, avatar)
      else this.#avatars.delete(id)
      changed.push([id, avatar])
    }
    if (changed.length === 0) return
    this.#keepAtHand(changed)
    void this.#keepRecords(changed)
    this.#tell()
  }

  forget(colleagueId: string) {
    const id = colleagueId.trim()
    // An empty avatar takes the same path as news from the relay, so it is removed from all three
    // places and no later read brings it back.
    if (id) this.ingest([{ id, avatar: '' }])
  }

  /** Forgets everybody's. */
  async clear() {
    this.#avatars.clear()
    this.#told.clear()
    this.parts.small.remove(atHandKey)
    await this.parts.records.clear()
  }

  trim({ characters, entries }: Limits = inMemory) {
    let total = 0
    for (const avatar of this.#avatars.values()) total += avatar.length
    for (const [id, avatar] of [...this.#avatars]) {
      const { size } = this.#avatars
      // A single avatar may stay even if it alone exceeds the limit on characters. Since drawn
      // ones are passed over, the rest can also end up above the limits.
      if (size <= entries && (total <= characters || size === 1)) return
      if (this.#drawn.has(id)) continue
      this.#avatars.delete(id)
      total -= avatar.length
    }
  }

  #put(id: string, avatar: string) {
    // Deleting first matters: setting a key that a map already has would leave it at its old
    // position.
    const isNew = !this.#avatars.delete(id)
    this.#avatars.set(id, avatar)
    if (isNew) this.trim()
  }

  async #lookUp(id: string) {
    if (this.#told.get(id) === false || this.#asked.has(id)) return
    this.#asked.add(id)
    const kept = await this.parts.records.get(id)
    this.#asked.delete(id)
    // Checked again because `ingest` may have run during the read, and what it put into memory or
    // ruled out must win.
    if (!kept || this.#told.get(id) === false || this.#avatars.has(id)) return
    this.#put(id, kept.avatar)
    this.#tell()
  }

  #tell() {
    this.#version++
    this.#listeners.tell()
  }

  /** Oldest first. */
  #readAtHand(): [id: string, avatar: string][] {
    const stored = parseJson(this.parts.small.get(atHandKey) ?? '')
    const { map, order } = isRecord(stored) ? stored : {}
    if (!isRecord(map)) return []
    // The order is stored separately because an object lists keys that look like integers first,
    // whatever order they were added in.
    const ids = Array.isArray(order) ? order.map(String) : Object.keys(map)
    return ids.flatMap((id) => {
      const avatar = Object.hasOwn(map, id) && filledText(map[id])
      return avatar ? [[id, avatar]] : []
    })
  }

  #keepAtHand(changed: readonly [id: string, avatar: string | undefined][]) {
    // Starts from what is stored, not from memory, where some of these may have been trimmed.
    const avatars = new Map(this.#readAtHand())
    for (const [id, avatar] of changed) {
      // Removed in any case: a changed avatar moves to the end, and one that is gone or too long
      // must not leave its old version behind.
      avatars.delete(id)
      if (avatar && avatar.length <= atHand.each) avatars.set(id, avatar)
    }
    let left = atHand.characters
    const taken: [id: string, avatar: string][] = []
    for (const [id, avatar] of [...avatars].reverse()) {
      if (taken.length === atHand.entries) break
      // One that doesn't fit is skipped, and smaller, older ones may still use the room that is
      // left.
      if (avatar.length > left) continue
      left -= avatar.length
      taken.unshift([id, avatar])
    }
    const order = taken.map(([id]) => id)
    this.parts.small.set(atHandKey, JSON.stringify({ order, map: Object.fromEntries(taken) }))
  }

  async #keepRecords(changed: readonly [id: string, avatar: string | undefined][]) {
    const { now, records } = this.parts
    const known = new Set(await records.keys())
    for (const [id, avatar] of changed) if (!avatar && known.has(id)) await records.delete(id)
    const told = changed.flatMap(([id, avatar]) => (avatar ? { id, avatar } : []))
    // Only the last 200 of a longer list are written: with 210 new avatars the first ten get no
    // record.
    for (const { id, avatar } of told.slice(-mostRecords)) await records.set(id, { avatar, at: now() })
    const ids = await records.keys()
    if (ids.length <= mostRecords) return
    const kept = await records.getAll(ids)
    const newestFirst = ids
      .map((id, at) => ({ id, at: kept[at]?.at ?? 0 }))
      .sort((one, other) => other.at - one.at)
    for (const { id } of newestFirst.slice(mostRecords)) await records.delete(id)
  }
}

const readKeptAvatar = (value: unknown): KeptAvatar | undefined => {
  // A bare string is accepted as well; without a time it counts as the oldest.
  const avatar = filledText(isRecord(value) ? value.avatar : value)
  const at = isRecord(value) && typeof value.at === 'number' ? value.at : 0
  return avatar?.trim() ? { avatar, at } : undefined
}

let store: AgentAvatarStore | undefined

/** Made on first use. */
export function agentAvatars() {
  if (store) return store
  const records = new ValueStore('tovra-agent-avatars', 'av', readKeptAvatar)
  const made = new AgentAvatarStore({ small: keyValue, records, now: Date.now })
  // Registered once, together with the only instance, so going out of sight trims once.
  onAppActiveChange((active) => void (!active && made.trim(whileHidden)))
  store = made
  return made
}

export const ingestColleagueAvatars = (colleagues: readonly unknown[]) => agentAvatars().ingest(colleagues)
export const forgetColleagueAvatar = (colleagueId: string) => agentAvatars().forget(colleagueId)
