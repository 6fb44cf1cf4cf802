import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { parseJson } from '#shared/json.ts'
import { Store } from '#shared/Store.ts'
import { FreshChanges } from '#shared/sync/late.ts'
import {
  readFavourites,
  readPacks,
  readStickers,
  type StickerItem,
  type StickerPack,
} from './stickerRecords.ts'

const mostRecent = 16

/** As much of a pack as was fetched. */
interface PackPages {
  items: readonly StickerItem[]
  /** There is nothing more to fetch. */
  isWhole: boolean
  isLoading: boolean
  hasFailed: boolean
}

export const noPages: PackPages = { items: [], isWhole: false, isLoading: false, hasFailed: false }

interface StickersView {
  packs: readonly StickerPack[]
  pages: ReadonlyMap<string, PackPages>
  isLoading: boolean
  /** Why the packs couldn't be fetched, or empty. */
  error: string
  /** The files of the stickers that the user has kept. */
  favourites: readonly string[]
  /** Until they are known there only seem to be none. */
  favouritesAre: 'failed' | 'known' | 'unknown'
  /** What was sent last, newest first. */
  recent: readonly StickerItem[]
}

interface Parts {
  clock: Clock
  signIn: Asker
  store: KeyValueStore
  /** Calls back for "stickers" and "favs", and with neither after an outage. */
  follow: (hear: (event?: string) => void) => () => void
}

/** The stickers that somebody can send. They outlive the panel that shows them. */
export class Stickers extends Store<StickersView> {
  #version = ''
  #favouriteAsks = 0
  #packAsks = 0
  /** All favourites as far as they are known, those being deleted among them. */
  #favourites: readonly string[]
  readonly #deleting = new Set<string>()
  readonly #fresh: FreshChanges<readonly string[]>

  constructor(private readonly parts: Parts) {
    const { signIn, store } = parts
    const readStickerJson = (name: string) => parseJson(store.get(`tovra.im.${name}.${signIn.me}`) ?? '')
    const kept = readStickerJson('stickerFavs')
    const favourites = readFavourites(kept)
    const favouritesAre = kept === undefined ? 'unknown' : 'known'
    const recent = readStickers(readStickerJson('stickerRecent')).slice(0, mostRecent)
    super({ packs: [], pages: new Map(), isLoading: true, error: '', favourites, favouritesAre, recent })
    this.#favourites = favourites
    this.#fresh = new FreshChanges(parts.clock, this.loadFavourites)
  }

  protected override whileHeard = () => {
    this.catchUp()
    return this.parts.follow((event) => {
      if (event === 'stickers') void this.loadPacks()
      else if (event === 'favs') void this.loadFavourites()
      else this.catchUp()
    })
  }

  /** After an outage. */
  catchUp = () => {
    // Whoever looks at a pack that couldn't be fetched asks for it once more.
    for (const [id, { hasFailed }] of this.snapshot().pages)
      if (hasFailed) this.#setPages(id, { hasFailed: false })
    void this.loadPacks()
    void this.loadFavourites()
  }

  loadPacks = async () => {
    const turn = ++this.#packAsks
    this.change({ isLoading: true, error: '' })
    const reply = await this.parts.signIn.ask(
      'GET',
      `/app/im/stickers?v=${encodeURIComponent(this.#version)}`,
    )
    if (!reply || turn !== this.#packAsks) return
    if (!reply.ok) return this.change({ isLoading: false, error: reply.error })
    const { packs, unchanged, version } = reply.ok
    if (unchanged === true) return this.change({ isLoading: false })
    this.#version = String(version ?? '')
    this.change({ packs: readPacks(packs), pages: new Map(), isLoading: false })
  }

  /** Fetches what comes next of a pack. */
  loadMore = async (id: string) => {
    const version = this.#version
    const { isLoading, isWhole, items } = this.snapshot().pages.get(id) ?? noPages
    if (isLoading || isWhole) return
    this.#setPages(id, { isLoading: true, hasFailed: false })
    const offset = items.length ? `&offset=${items.length}` : ''
    const reply = await this.parts.signIn.ask(
      'GET',
      `/app/im/stickers?pack=${encodeURIComponent(id)}${offset}`,
    )
    if (!reply || version !== this.#version) return
    if (!reply.ok || !Array.isArray(reply.ok.stickers))
      return this.#setPages(id, { isLoading: false, hasFailed: true })
    const known = new Set(items.map((item) => item.id))
    const added = readStickers(reply.ok.stickers).filter((item) => !known.has(item.id))
    const all = [...items, ...added]
    const count = this.snapshot().packs.find((pack) => pack.id === id)?.count ?? 0
    const isEnd = added.length === 0 || all.length >= count
    this.#setPages(id, { items: all, isLoading: false, isWhole: isEnd })
  }

  loadFavourites = async () => {
    const turn = ++this.#favouriteAsks
    const reply = await this.parts.signIn.ask('GET', '/app/im/favs')
    if (!reply || turn !== this.#favouriteAsks) return
    if (reply.ok) this.#setFavourites(this.#fresh.over(readFavourites(reply.ok.favs)), 'known')
    else if (this.snapshot().favouritesAre === 'unknown') this.change({ favouritesAre: 'failed' })
  }

  /** The relay has taken one more. */
  addFavourite = (file: string) =>
    this.#changeFavourites((all) => (all.includes(file) ? all : [file, ...all]))

  #changeFavourites(change: (all: readonly string[]) => readonly string[]) {
    this.#fresh.add(change)
    if (this.snapshot().favouritesAre === 'known') this.#setFavourites(change(this.#favourites))
  }

  /** Gone at once; it comes back to its place when the relay keeps it. */
  deleteFavourite = async (file: string) => {
    if (this.#deleting.has(file)) return
    this.#deleting.add(file)
    this.#setFavourites(this.#favourites)
    const reply = await this.parts.signIn.ask('POST', '/app/im/favs/delete', { body: { fileId: file } })
    this.#deleting.delete(file)
    if (reply?.ok) this.#changeFavourites((all) => all.filter((other) => other !== file))
    else this.#setFavourites(this.#favourites)
  }

  /** It was sent. */
  used = ({ file, id, thumb }: StickerItem) => {
    const others = this.snapshot().recent.filter((item) => item.file !== file)
    const recent = [{ id, file, ...(thumb && { thumb }) }, ...others].slice(0, mostRecent)
    this.change({ recent })
    this.#writeStickerJson('stickerRecent', recent)
  }

  #setFavourites(all: readonly string[], favouritesAre = this.snapshot().favouritesAre) {
    this.#favourites = all
    const favourites = all.filter((file) => !this.#deleting.has(file))
    this.change({ favourites, favouritesAre })
    this.#writeStickerJson(
      'stickerFavs',
      favourites.map((file) => ({ file })),
    )
  }

  #setPages(id: string, changes: Partial<PackPages>) {
    const { pages } = this.snapshot()
    this.change({ pages: new Map(pages).set(id, { ...noPages, ...pages.get(id), ...changes }) })
  }

  #writeStickerJson(name: string, value: unknown) {
    const { signIn, store } = this.parts
    store.set(`tovra.im.${name}.${signIn.me}`, JSON.stringify(value))
  }
}
