import {
  type LibraryAccess,
  type LibraryAlbum,
  type LibraryChange,
  type MediaKinds,
  type OpenedSession,
  onLibraryEvent,
} from '#platform/plugins/mediaLibrary.ts'
import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import { accessView, readAccessOrAsk, sameAccess } from '../library/access.ts'
import { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import type { LibraryDifference } from '../library/seedFrom.ts'
import type { PickerDeps } from './pickerDeps.ts'

interface BrowserView {
  /** Undefined until it is known. */
  access?: LibraryAccess
  /** The system is asking. */
  asking: boolean
  /** Nothing can be shown because of this. */
  error?: string
  session?: MediaLibrarySession
  /** How many items the listing has at its top that the one before it had not. */
  inserted: number
  /** Undefined for the whole library. */
  albumId?: string
  albums?: readonly LibraryAlbum[]
  /** Whether the list of albums is shown. */
  albumsOpen: boolean
}

interface BrowserNews {
  /** Picked items may be among them. */
  onRemoved: (ids: readonly string[]) => void
  /** A part of the listing could not be fetched; it is tried again. */
  onPageError: (message: string) => void
}

const firstPage = 120
const unchanged: LibraryDifference = { inserted: 0, removedIds: [] }

/** What the picker shows of the library: it asks for access, opens albums, and follows whatever changes meanwhile. */
export class LibraryBrowser extends Store<BrowserView> {
  /** A listing that was asked for before anybody knew whether it may be seen. */
  #ahead: Promise<OpenedSession | undefined> | undefined
  #turn = 0
  /** The album that was picked last, whose listing may still be on its way. */
  #wantedId: string | undefined
  #albumsTurn = 0
  #ended = false
  #unwatch: (() => void)[] = []
  #leaveSession = () => {}
  /** What has changed since the shown listing was opened; undefined when only the phone knows. */
  #since: LibraryDifference | undefined = unchanged

  constructor(
    private readonly deps: PickerDeps,
    private readonly kinds: MediaKinds,
    private readonly news: BrowserNews,
  ) {
    super({ asking: false, inserted: 0, albumsOpen: false })
  }

  start() {
    const { plugin, onResume } = this.deps
    this.#unwatch = [
      onLibraryEvent(plugin, 'accessChanged', (access) => this.#recheck(access)),
      onLibraryEvent(plugin, 'libraryChanged', (change) => this.#libraryChanged(change)),
      onResume(() => void plugin.getAccess().then(this.#recheck, () => {})),
    ]
    void this.open()
  }

  /** What comes later changes nothing. */
  end() {
    this.#ended = true
    this.#leaveSession()
    for (const stop of this.#unwatch) stop()
  }

  /** Shows the library from its beginning; also the way out of an error. */
  open = async () => {
    const { plugin } = this.deps
    this.change({ error: undefined })
    this.#ahead = this.#openSession().catch(() => undefined)
    try {
      const access = await readAccessOrAsk(plugin, this.kinds, () => {
        // What was asked for before its user agreed holds nothing.
        this.#closeAhead()
        this.change({ asking: true })
      })
      await this.#apply(access, true)
    } catch (error) {
      this.#fail(error)
    }
    this.#closeAhead()
  }

  /** Lets the system ask for access. */
  allow = async () => {
    this.change({ asking: true })
    try {
      await this.#apply(await this.deps.plugin.requestAccess({ video: this.kinds !== 'image' }), true)
    } catch (error) {
      this.#fail(error)
    }
  }

  /** Lets the user choose anew what may be seen. Fails where that can't be done. */
  manage = async () => this.#apply(await this.deps.plugin.manageLimited(), true)

  /** The list closes, and shows the album if it isn't the shown one. */
  pickAlbum({ id, kind }: LibraryAlbum) {
    this.change({ albumsOpen: false })
    if (this.#wantedId === undefined ? kind !== 'all' : this.#wantedId !== id)
      void this.#show(kind === 'all' ? undefined : id)
  }

  showAlbums = (albumsOpen: boolean) => {
    this.change({ albumsOpen })
    if (albumsOpen) void this.#loadAlbums()
  }

  async #loadAlbums() {
    const turn = ++this.#albumsTurn
    const loaded = await this.deps.plugin.listAlbums({ kinds: this.kinds }).catch(() => undefined)
    if (this.#ended || turn !== this.#albumsTurn) return
    this.change({ albums: loaded?.albums ?? this.snapshot().albums ?? [] })
  }

  #recheck = (access: LibraryAccess) => {
    const { access: before, asking } = this.snapshot()
    if (!asking && !sameAccess(access, before)) void this.#apply(access, false)
  }

  async #apply(access: LibraryAccess, force: boolean) {
    if (this.#ended) return
    const { access: before, session } = this.snapshot()
    this.change({ access, asking: false })
    if (accessView(access, this.kinds).view !== 'grid') return
    const isOther = before?.access !== access.access || before.video !== access.video
    if (session && !force && !isOther) return
    await this.#show(undefined)
    await this.#loadAlbums()
  }

  /** `since` tells how the listing differs from the shown one, so that nothing has to be fetched twice. */
  async #show(albumId: string | undefined, since?: LibraryDifference) {
    const { plugin, allowBase, clock } = this.deps
    const turn = ++this.#turn
    this.#wantedId = albumId
    const isWanted = () => !this.#ended && turn === this.#turn
    try {
      const ahead = albumId === undefined ? this.#ahead : undefined
      if (ahead) this.#ahead = undefined
      const early = await ahead
      const opened = early?.sessionId ? early : await this.#openSession(albumId)
      if (!isWanted()) return this.#close(opened)
      if (!opened.sessionId) return await this.#explainNothing()
      if (!allowBase(opened.mediaBase)) {
        this.#close(opened)
        throw new Error('unexpected media base')
      }
      const { session: from, albumId: shownId } = this.snapshot()
      const known = albumId === shownId ? since : undefined
      const seed = known && from && { from, ...known }
      const session = new MediaLibrarySession(plugin, opened, { seed, clock })
      this.#since = unchanged
      this.#follow(session)
      this.change({ session, albumId, inserted: known?.inserted ?? 0, error: undefined })
    } catch (error) {
      if (isWanted()) this.#fail(error)
    }
  }

  #openSession = (albumId?: string) =>
    this.deps.plugin.openSession({ ...(albumId && { albumId }), kinds: this.kinds, first: firstPage })

  /** Nothing can be listed: perhaps the access has gone. */
  async #explainNothing() {
    const access = await this.deps.plugin.getAccess()
    if (this.#ended) return
    this.change({ access })
    if (accessView(access, this.kinds).view === 'grid') throw new Error('MediaLibrary: empty session')
  }

  #follow(session: MediaLibrarySession) {
    this.#leaveSession()
    let told: string | undefined
    this.#leaveSession = session.subscribe(() => {
      if (session.expired) {
        this.#leaveSession()
        void this.#show(this.#wantedId, unchanged)
      } else if (session.lastError && session.lastError !== told) this.news.onPageError(session.lastError)
      told = session.lastError
    })
  }

  #libraryChanged({ sessionId, inserted = 0, removedIds = [], reset }: LibraryChange) {
    const { session, albumsOpen } = this.snapshot()
    if (!session || this.#ended) return
    if (albumsOpen) void this.#loadAlbums()
    if (sessionId && sessionId !== session.sessionId) return
    if (removedIds.length) this.news.onRemoved(removedIds)
    if (!inserted && !removedIds.length && !reset) return
    const known = reset ? undefined : this.#since
    this.#since = known && {
      inserted: known.inserted + inserted,
      removedIds: [...known.removedIds, ...removedIds],
    }
    void this.#show(this.#wantedId, this.#since)
  }

  #closeAhead() {
    void this.#ahead?.then((opened) => opened && this.#close(opened))
    this.#ahead = undefined
  }

  #close({ sessionId }: OpenedSession) {
    if (sessionId) this.deps.plugin.closeSession({ sessionId }).catch(() => {})
  }

  #fail(error: unknown) {
    if (!this.#ended) this.change({ asking: false, error: errorMessage(error) })
  }
}
