import { systemClock } from '#platform/clock.ts'
import { keyValue } from '#platform/keyValue.ts'
import { type LateController, signedInTo } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import { calmly } from '#shared/sync/calmly.ts'
import { Over } from '#ui/layers/Over.tsx'
import type { MiniAppListing } from '../records/listing.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'
import { miniAppAccount } from '../server/MiniAppServices.ts'
import { AppSecret } from './AppSecret.ts'
import { CentreSection, type SectionParts } from './CentreSection.ts'
import { type ListClient, recommendedMiniApps } from './fetchCentreSection.ts'

export type CentreTab = 'home' | 'mine' | 'discover'
export type CentreFilter = 'directory' | 'officialTools' | 'community'

interface CentreView {
  tab: CentreTab
  /** Of what is to be discovered. */
  filter: CentreFilter
  /** What stands in the search field, */
  text: string
  /** and what of it is searched for: half a word of an input method isn't yet. */
  query: string
  /** All apps that were used lately are shown in place of the tab. */
  isAllRecent: boolean
  /** Favourites can be removed. */
  isManaging: boolean
  /** The official tool that is open in place of the lists. */
  tool: string | undefined
  /** Why an app couldn't be added or removed. */
  failure: unknown
  /** Apps that are being added or removed. */
  busy: ReadonlySet<string>
}

/** How often it is tried whether a list that couldn't be read can be read again. */
const recoveryMs = 20_000

const atHome = {
  tab: 'home',
  filter: 'directory',
  text: '',
  query: '',
  isAllRecent: false,
  isManaging: false,
  failure: undefined,
} as const

/** What stands below the tabs. */
export const shownIn = ({ tab, query, isAllRecent }: CentreView) => {
  if (query) return 'search'
  return isAllRecent ? 'recent' : tab
}

type Client = ListClient & Pick<MiniAppClient, 'credentials' | 'favorite' | 'rotateCredentials'>

type Ctl = LateController & Pick<MultiNodeController, 'account' | 'onLinkRestored' | 'onMiniApp' | 'username'>

/**
 * The centre of small apps for one account: its lists, and what the user has chosen and typed there. That stays while an
 * app runs in the centre's place.
 */
export class Centre extends Store<CentreView> {
  /** All apps, or those that were found. */
  readonly directory: CentreSection
  readonly recommended: CentreSection
  readonly recent: CentreSection
  readonly favorites: CentreSection
  /** Those the user has made. */
  readonly authored: CentreSection
  /** The id of the app whose secret is shown. */
  readonly credentials = new Over<string>()
  readonly #lists: readonly CentreSection[]
  readonly #secrets = new Map<string, AppSecret>()
  readonly #clock
  #isLive = false
  #scrolled = { place: '', top: 0 }

  constructor(
    private readonly ctl: Ctl,
    private readonly client: Client,
    { clock = systemClock, store = keyValue }: Partial<Pick<SectionParts, 'clock' | 'store'>> = {},
  ) {
    super({ ...atHome, tool: undefined, busy: new Set() })
    this.#clock = clock
    const parts = { client, scope: miniAppAccount(ctl), clock, store }
    this.directory = new CentreSection('store', parts)
    this.recommended = new CentreSection('recommendations', parts)
    this.recent = new CentreSection('recent', parts)
    this.favorites = new CentreSection('favorites', parts)
    this.authored = new CentreSection('mine', parts)
    this.#lists = [this.directory, this.recommended, this.recent, this.favorites, this.authored]
    // Whoever pulls the centre into sight finds there at once what the phone knows.
    this.#askLists()
  }

  /** The centre is in sight, or being pulled there: then it makes do with what the phone knows. The answer ends that. */
  show = (isPreview: boolean) => {
    this.#isLive = !isPreview
    this.#askLists()
    const unfollow = isPreview ? () => {} : this.#follow()
    return () => {
      unfollow()
      this.#isLive = false
      this.#askLists()
      this.change({ tool: undefined })
      this.credentials.clear()
    }
  }

  /** The user has closed the centre, and finds its start the next time. */
  startOver = () => {
    this.#scrolled = { place: '', top: 0 }
    this.#go(atHome)
  }

  /** Closes what was opened last; false when there is nothing that Back would close. */
  back = () => {
    const { isAllRecent, text, tool } = this.snapshot()
    if (this.credentials.snapshot().now) this.credentials.clear()
    else if (tool !== undefined) this.closeTool()
    else if (text) this.#go({ text: '', query: '' })
    else if (isAllRecent) this.#go({ isAllRecent: false })
    else return false
    return true
  }

  openTab = (tab: CentreTab, filter: CentreFilter = 'directory') => this.#go({ ...atHome, tab, filter })

  type = (text: string) => this.change({ text })

  search = (text: string) => this.#go({ text, query: text.trim() })

  showAllRecent = () => this.#go({ isAllRecent: true })

  manage = (isManaging: boolean) => this.change({ isManaging })

  openTool = (tool: string) => {
    if (this.#isLive) this.change({ tool })
  }

  closeTool = () => this.change({ tool: undefined })

  /** Of each app there is one: a change that goes on is known when the secret is looked at again. */
  secretOf(appId: string) {
    const secret = this.#secrets.get(appId) ?? new AppSecret(this.client, appId)
    this.#secrets.set(appId, secret)
    return secret
  }

  /** Adds an app to the favourites or removes it. */
  toggleFavorite = async (app: MiniAppListing) => {
    const { id, favorite: wasFavorite } = app
    const { busy } = this.snapshot()
    if (busy.has(id)) return
    this.change({ busy: new Set([...busy, id]) })
    try {
      await this.client.favorite(id, !wasFavorite)
      this.#mark({ ...app, favorite: !wasFavorite })
      this.change({ failure: undefined })
      void this.favorites.reload()
    } catch (failure) {
      this.change({ failure })
    }
    this.change({ busy: new Set([...this.snapshot().busy].filter((one) => one !== id)) })
  }

  refresh = async () => {
    this.change({ failure: undefined })
    await Promise.all(this.#lists.map((list) => list.reload()))
  }

  /** How far the user has scrolled. Each place begins at its top; only the last one is found again as it was left. */
  scrolled = (place: string, top: number) => {
    this.#scrolled = { place, top }
  }

  topOf = (place: string) => (place === this.#scrolled.place ? this.#scrolled.top : 0)

  #mark(app: MiniAppListing) {
    const { id, favorite } = app
    for (const list of this.#lists)
      list.edit((apps) => apps.map((row) => (row.id === id ? { ...row, favorite } : row)))
    this.favorites.edit((apps) => {
      const others = apps.filter((row) => row.id !== id)
      return favorite ? [app, ...others] : others
    })
  }

  #go(changes: Partial<CentreView>) {
    this.change(changes)
    this.#askLists()
  }

  #askLists() {
    const view = this.snapshot()
    const { query, filter } = view
    const shown = shownIn(view)
    const ask = (list: CentreSection, isShown: boolean) => list.ask(isShown ? query : undefined, this.#isLive)
    ask(this.directory, shown === 'search' || (shown === 'discover' && filter !== 'officialTools'))
    ask(this.recommended, shown === 'home' && recommendedMiniApps.size > 0)
    ask(this.recent, shown === 'home' || shown === 'recent')
    ask(this.favorites, shown === 'mine' || shown === 'search')
    ask(this.authored, shown === 'mine' || shown === 'search')
  }

  /** Apps are taken back, and what happened during an outage was told to nobody. */
  #follow() {
    const refresh = calmly(this.#clock, this.refresh)
    const recover = () => void Promise.allSettled(this.#lists.map((list) => list.recover()))
    const stops = [
      this.#clock.every(recoveryMs, recover),
      signedInTo(this.ctl).onRelayKnown(refresh),
      this.ctl.onLinkRestored(refresh),
      this.ctl.onMiniApp(refresh),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }
}
