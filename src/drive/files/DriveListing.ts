import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Store } from '#shared/Store.ts'
import { calmly } from '#shared/sync/calmly.ts'
import { lookNowAndLater } from '#shared/sync/late.ts'
import { Pages } from '#shared/sync/Pages.ts'
import { readDriveCache, writeDriveCache } from './driveCopies.ts'
import { drivePaths } from './drivePaths.ts'
import {
  type DriveFile,
  type DriveFolder,
  type DriveGroupQuota,
  type DriveQuota,
  type DriveReply,
  readDriveReply,
} from './records.ts'

export type DriveSignIn = SignedIn<
  Pick<MultiNodeController, 'account' | 'httpAuth' | 'onDrive' | 'onLinkRestored' | 'username'>
>

/** A folder on the way from the root. */
type DriveCrumb = Pick<DriveFolder, 'id' | 'name'>

interface Place {
  tab: 'files' | 'trash'
  path: readonly DriveCrumb[]
  searchText: string
  /** What of that is searched for. */
  query: string
  /** Which search has brought what is in sight. */
  found: string
}

export interface DriveView extends Place {
  folders: readonly DriveFolder[]
  /** What lies here has been told, be it nothing. */
  isKnown: boolean
  /** The user may change all that is in the group. */
  manage: boolean
  trashCount: number
  quota?: DriveQuota
  groupQuota?: DriveGroupQuota
}

interface Options {
  /** Shows the files of this group in place of the user's own. */
  conv?: string | undefined
  /** Calls back when this phone has brought something there. */
  onUploaded?: (listener: () => void) => () => void
  store?: KeyValueStore
  clock?: Clock
}

const searchPauseMs = 300

/** What lies at one place of a drive, the user's own or a group's, and the way to other places. */
export class DriveListing extends Store<DriveView> {
  readonly files = new Pages<DriveFile, number>({
    idOf: ({ id }) => id,
    fetch: (offset) => this.#fetch(offset),
  })
  /** Tells that something else is shown. */
  readonly moved = new Listeners()
  /** Grows with each first page that is asked for: what was asked for before is outdated. */
  #generation = 0
  #cancelSearch = () => {}

  readonly conv: string | undefined
  readonly #store: KeyValueStore
  readonly #clock: Clock

  constructor(
    private readonly signIn: DriveSignIn,
    private readonly options: Options = {},
  ) {
    super({
      tab: 'files',
      path: [],
      searchText: '',
      query: '',
      found: '',
      folders: [],
      isKnown: false,
      manage: false,
      trashCount: 0,
    })
    this.conv = options.conv
    this.#store = options.store ?? keyValue
    this.#clock = options.clock ?? systemClock
    this.#showCopy()
  }

  protected override whileHeard() {
    const { ctl, onRelayKnown } = this.signIn
    const changed = calmly(this.#clock, this.loadDriveListing)
    const hear = lookNowAndLater(this.#clock, changed)
    const stops = [
      ctl.onDrive(({ conv }) => (conv || undefined) === this.conv && hear()),
      ctl.onLinkRestored(changed),
      onRelayKnown(changed),
      this.options.onUploaded?.(hear),
    ]
    changed()
    return () => {
      for (const stop of stops) stop?.()
    }
  }

  /** Reads anew what lies here, as far as it was read; until the answer everything stays. */
  loadDriveListing = () => this.files.reload()

  /** The answer looks through this place later, whichever is shown by then, for what may have gone from it. */
  lookout() {
    const { found: query, ...shown } = this.snapshot()
    const place = { ...shown, found: query, query }
    const read = this.files.snapshot().rows.length
    return async (item: DriveFile | DriveFolder) => {
      // A search also finds what lies elsewhere by now.
      const isHere = (row: DriveFile | DriveFolder) => row.id === item.id && folderOf(row) === folderOf(item)
      let offset = 0
      while (offset <= read) {
        const answer = await this.signIn.ask('GET', this.#request(offset, place), { as: 'oa' })
        if (!answer?.ok) return false
        const { files, folders, hasMore } = readDriveReply(answer.ok)
        if ([...folders, ...files].some(isHere)) return false
        if (!hasMore || files.length === 0) break
        offset += files.length
      }
      return true
    }
  }

  get me() {
    return this.signIn.me
  }

  get folder() {
    return this.snapshot().path.at(-1)?.id
  }

  /** A search looks through the whole drive, so that nobody knows what lies above a folder that it found. */
  openFolder = ({ id, name }: DriveCrumb) => {
    const { found, path } = this.snapshot()
    const isFound = found !== '' && this.conv === undefined
    this.#go({ path: isFound ? [{ id, name }] : [...path, { id, name }] })
  }

  /** Goes up until so many folders are left. */
  cutPath = (depth: number) => this.#go({ path: this.snapshot().path.slice(0, depth) })

  openTab = (tab: DriveView['tab']) => this.#go({ tab })

  /** One step towards the root of the files; false when that is where we are. */
  goBack() {
    const { path, tab } = this.snapshot()
    if (tab === 'trash') this.openTab('files')
    else if (path.length > 0) this.cutPath(path.length - 1)
    else return false
    return true
  }

  type = (searchText: string) => this.change({ searchText })

  /** Searches for what was typed, once it has stood for a moment. */
  search = (text: string) => {
    this.#cancelSearch()
    this.#cancelSearch = this.#clock.after(searchPauseMs, () => this.#searchFor(text.trim()))
  }

  #searchFor(query: string) {
    if (query === this.snapshot().query) return
    this.change({ query })
    this.moved.tell()
    // A group's files are searched among those that have come.
    if (this.conv !== undefined) return this.change({ found: query })
    this.change({ isKnown: false })
    this.files.askOther()
    void this.files.refresh()
  }

  #go(place: Partial<Place>) {
    this.#cancelSearch()
    this.change({ ...place, searchText: '', query: '', found: '', folders: [], isKnown: false })
    this.files.askOther()
    this.files.edit(() => [])
    this.#showCopy()
    this.moved.tell()
    void this.files.refresh()
  }

  #isAtRoot() {
    const { path, query, tab } = this.snapshot()
    return tab === 'files' && path.length === 0 && (query === '' || this.conv !== undefined)
  }

  #showCopy() {
    const copy = this.#isAtRoot() ? readDriveCache(this.#store, this.signIn.me, this.conv) : undefined
    if (!copy) return
    const { quota = copy.quota, trashCount } = this.snapshot()
    this.change({
      folders: copy.folders,
      isKnown: true,
      trashCount: trashCount || copy.trashCount,
      ...(quota && { quota }),
    })
    this.files.edit(() => copy.files)
  }

  #request(offset: number, { path, query, tab }: Place = this.snapshot()) {
    const { root } = drivePaths(this.conv)
    const folder = path.at(-1)?.id
    if (tab === 'trash') return `${root}/trash`
    const asked = new URLSearchParams()
    if (query && this.conv === undefined) asked.set('q', query)
    else if (folder !== undefined) asked.set('folder', folder)
    if (offset > 0) asked.set('offset', `${offset}`)
    return `${asked}` ? `${root}?${asked}` : root
  }

  async #fetch(offset = 0) {
    const generation = offset > 0 ? this.#generation : ++this.#generation
    const answer = await this.signIn.ask('GET', this.#request(offset), { as: 'oa' })
    if (!answer || generation !== this.#generation) return undefined
    if (!answer.ok) throw new Error(answer.error)
    const reply = readDriveReply(answer.ok)
    if (offset === 0) this.#take(reply)
    // The trash comes whole: asked for more it would give the same again.
    const hasMore = this.snapshot().tab === 'files' && reply.hasMore && reply.files.length > 0
    return { rows: reply.files, ...(hasMore && { next: offset + reply.files.length }) }
  }

  #take(reply: DriveReply) {
    const { folders, groupQuota, manage, quota, trashCount } = reply
    if (this.conv !== undefined)
      return this.#show(reply, { folders, manage, ...(groupQuota && { groupQuota }) })
    const isTrash = this.snapshot().tab === 'trash'
    this.#show(reply, { folders, ...(quota && { quota }), ...(!isTrash && { trashCount }) })
  }

  #show(reply: DriveReply, changes: Partial<DriveView>) {
    this.change({ ...changes, isKnown: true, found: this.snapshot().query })
    if (this.#isAtRoot()) writeDriveCache(this.#store, this.signIn.me, this.conv, reply)
  }
}

const folderOf = (item: DriveFile | DriveFolder) => ('folder' in item ? item.folder : undefined)
