import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { ValueStore } from '#platform/ValueStore.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { emit } from '#shared/events.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { askForFace, type FaceAnswer } from './faceRequests.ts'
import { revokeLater } from './revokeLater.ts'

export interface LoadedFace {
  /** An object URL; null for a letter. */
  url: string | null
  /** Whether the relay has said so, now or earlier. */
  known: boolean
}

/** The controller as pictures need it. */
export interface FaceSource {
  /** The signed-in user. */
  username?: string
  httpAuth(): HttpAuth | null
  onIm(listener: (event: ImEvent) => void): () => void
  onLinkRestored(listener: () => void): () => void
}

interface Entry {
  /** When the relay was last asked. */
  askedAt: number
  hit: Promise<LoadedFace>
  picture?: Blob
  /** Missing until the first answer. */
  url?: string | null
}

interface Viewer {
  /** None for one that takes only what is there already. */
  source?: FaceSource
  redraw: () => void
}

interface Parts {
  ask: (source: FaceSource, name: string, etag?: string) => Promise<FaceAnswer>
  pictures: Pick<ValueStore<Blob>, 'clear' | 'delete' | 'get' | 'set'>
  store: KeyValueStore
  now: () => number
  /** Calls back when the app goes out of sight. */
  onHidden: (listener: () => void) => void
}

const etagsKey = 'tovra.im.avatar.etags'
const freshMs = 600_000
const mostEntries = 80
const mostWhileHidden = 24

/**
 * The pictures of people and bots: in memory for those in sight, on the phone for the next start. What is there shows at
 * once and is compared with the relay's meanwhile.
 */
export class FaceCache {
  /** In the order of their use. */
  readonly #avatarCache = new Map<string, Entry>()
  readonly #viewers = new Map<string, Set<Viewer>>()
  readonly #followed = new WeakSet<FaceSource>()
  #etags: Record<string, string> | undefined

  constructor(private readonly parts: Parts) {}

  /** What is known of somebody's picture without waiting. */
  peek = (name: string): string | null | undefined => this.#avatarCache.get(normalizeAccount(name))?.url

  load(source: FaceSource, name: string): Promise<LoadedFace> {
    this.#follow(source)
    const key = normalizeAccount(name)
    const entry = this.#avatarCache.get(key)
    if (!entry) return this.#begin(source, key).hit
    this.#avatarCache.delete(key)
    this.#avatarCache.set(key, entry)
    if (this.parts.now() - entry.askedAt >= freshMs) void this.#compare(source, key, entry)
    return entry.hit
  }

  /** Keeps a picture up to date for as long as a component draws it. */
  watch(name: string, viewer: Viewer) {
    const key = normalizeAccount(name)
    const viewers = this.#viewers.get(key) ?? new Set()
    this.#viewers.set(key, viewers.add(viewer))
    if (viewer.source) void this.load(viewer.source, key)
    return () => {
      viewers.delete(viewer)
      if (viewers.size === 0) this.#viewers.delete(key)
      this.trim()
    }
  }

  /** Takes over a picture that this phone has just sent, or that is gone. */
  async replace(name: string, picture: Blob | null) {
    const key = normalizeAccount(name)
    const entry: Entry = {
      askedAt: Number.NEGATIVE_INFINITY,
      hit: Promise.resolve({ url: null, known: true }),
    }
    const before = this.#avatarCache.get(key)
    this.#avatarCache.set(key, entry)
    revokeLater(before?.url)
    this.#show(key, entry, picture)
    await this.#keep(key, picture)
    this.#changed(key)
  }

  /** Somebody has another picture. The old one is drawn until that is there. */
  outdate(source: FaceSource, name: string) {
    const key = normalizeAccount(name)
    const entry = this.#avatarCache.get(key)
    if (entry) entry.askedAt = Number.NEGATIVE_INFINITY
    // A group may show it, though nobody draws it by itself.
    if (entry || this.#viewers.has(key) || this.#readEtags()[key]) void this.load(source, key)
  }

  etagsOf = (names: readonly string[]) => {
    const etags = this.#readEtags()
    return names.map((name) => etags[normalizeAccount(name)] ?? '')
  }

  /** Forgets everybody's. */
  async clear() {
    for (const { url } of this.#avatarCache.values()) revokeLater(url)
    this.#avatarCache.clear()
    this.#etags = {}
    this.parts.store.remove(etagsKey)
    await this.parts.pictures.clear()
  }

  /** Lets pictures go that nobody draws, oldest first. */
  trim(most = mostEntries) {
    for (const [key, entry] of [...this.#avatarCache]) {
      if (this.#avatarCache.size <= most) return
      if (this.#viewers.has(key)) continue
      this.#avatarCache.delete(key)
      revokeLater(entry.url)
    }
  }

  #begin(source: FaceSource, key: string) {
    const entry: Entry = { askedAt: this.parts.now(), hit: Promise.resolve({ url: null, known: false }) }
    this.#avatarCache.set(key, entry)
    entry.hit = this.#find(source, key, entry)
    this.trim()
    return entry
  }

  async #find(source: FaceSource, key: string, entry: Entry): Promise<LoadedFace> {
    const stored = await this.parts.pictures.get(key)
    if (stored) {
      this.#show(key, entry, stored)
      void this.#compare(source, key, entry)
      return { url: entry.url ?? null, known: true }
    }
    const answer = await this.parts.ask(source, key)
    const newer = this.#avatarCache.get(key)
    if (newer && newer !== entry) return newer.hit
    if (answer.state === 'fresh') {
      this.#show(key, entry, answer.picture)
      await this.#keep(key, answer.picture, answer.etag)
    } else if (answer.state === 'none') {
      this.#show(key, entry, null)
    } else {
      // Nobody knows: whoever asks next asks the relay.
      if (this.#avatarCache.get(key) === entry) this.#avatarCache.delete(key)
      return { url: null, known: false }
    }
    return { url: entry.url ?? null, known: true }
  }

  /** Looks whether the relay has another picture than the one that is drawn. */
  async #compare(source: FaceSource, key: string, entry: Entry) {
    const before = entry.askedAt
    entry.askedAt = this.parts.now()
    const { picture } = entry
    const answer = await this.parts.ask(source, key, picture && this.#readEtags()[key])
    if (this.#avatarCache.get(key) !== entry || entry.picture !== picture) return
    if (answer.state === 'unreachable') entry.askedAt = before
    if (answer.state === 'none' && picture) await this.#take(key, entry, null)
    if (answer.state !== 'fresh') return
    if (picture && (await isSamePicture(picture, answer.picture))) this.#keepEtag(key, answer.etag)
    else await this.#take(key, entry, answer.picture, answer.etag)
  }

  async #take(key: string, entry: Entry, picture: Blob | null, etag?: string) {
    const before = entry.url
    this.#show(key, entry, picture)
    revokeLater(before)
    await this.#keep(key, picture, etag)
    this.#changed(key)
  }

  #show(key: string, entry: Entry, picture: Blob | null) {
    const isCurrent = this.#avatarCache.get(key) === entry
    entry.picture = picture ?? undefined
    entry.url = picture && URL.createObjectURL(picture)
    entry.hit = Promise.resolve({ url: entry.url, known: true })
    if (!isCurrent) return revokeLater(entry.url)
    for (const { redraw } of this.#viewers.get(key) ?? []) redraw()
  }

  async #keep(key: string, picture: Blob | null, etag?: string) {
    this.#keepEtag(key, etag)
    if (picture) await this.parts.pictures.set(key, picture)
    else await this.parts.pictures.delete(key)
  }

  #keepEtag(key: string, etag: string | undefined) {
    const { [key]: known, ...others } = this.#readEtags()
    if (known === etag) return
    this.#etags = etag ? { ...others, [key]: etag } : others
    this.parts.store.set(etagsKey, JSON.stringify(this.#etags))
  }

  #readEtags() {
    const stored = this.#etags ?? parseJson(this.parts.store.get(etagsKey) ?? '')
    this.#etags = isRecord(stored) ? (stored as Record<string, string>) : {}
    return this.#etags
  }

  #changed(key: string) {
    emit('tovra:avatar-changed', key)
  }

  /** A controller lives as long as the app. */
  #follow(source: FaceSource) {
    if (this.#followed.has(source)) return
    this.#followed.add(source)
    this.parts.onHidden(() => this.trim(mostWhileHidden))
    source.onIm(({ event, username }) => {
      // That the user has another picture themselves may be told as news of a friend.
      const changed = event === 'friend' ? source.username : event === 'avatar' && username
      if (changed) this.outdate(source, changed)
    })
    source.onLinkRestored(() => {
      // Nobody has told of those that changed during the outage.
      for (const [key, viewers] of this.#viewers)
        if ([...viewers].some((viewer) => viewer.source)) void this.load(source, key)
    })
  }
}

export async function isSamePicture(one: Blob, other: Blob) {
  if (one.size !== other.size) return false
  const [a, b] = await Promise.all([one, other].map(async (blob) => new Uint8Array(await blob.arrayBuffer())))
  return a!.every((byte, at) => byte === b![at])
}

export const faces = new FaceCache({
  ask: askForFace,
  pictures: new ValueStore('tovra-avatars', 'av', (value) => (value instanceof Blob ? value : undefined)),
  store: keyValue,
  now: Date.now,
  onHidden: (listener) => void onAppActiveChange((active) => void (!active && listener())),
})
