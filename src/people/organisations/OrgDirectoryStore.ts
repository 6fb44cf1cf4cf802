/*
 * Keeps the user's organisations with their members, starting from the list that an earlier load
 * stored. While somebody listens, office events, a restored link and missing members lead to
 * further loads. Each load is merged into the list held so far, and the result is stored once the
 * organisations themselves could be fetched.
 */
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import {
  loadOrgDirectory,
  mergeOrgDirectory,
  type OrgEntry,
  readOrgMembers,
} from '#shared/office/orgDirectory.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { refreshScheduler } from '#shared/refreshScheduler.ts'
import { Store } from '#shared/Store.ts'
import { whileMissing } from '#shared/sync/whileMissing.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { oaOrgStoreFor } from './OaOrgStore.ts'

interface OrgDirectoryView {
  /** My organisations; without members where they never could be loaded. */
  orgs: readonly OrgEntry[]
  /** Everybody in them is known, be it from an earlier start. */
  isKnown: boolean
  /** Whether they have been loaded without an error since the sign-in. */
  isLoaded: boolean
  /** Somebody waits for them. */
  isLoading: boolean
  /** Why some members are missing. */
  error: string
}

type Ctl = Pick<
  MultiNodeController,
  'account' | 'httpAuth' | 'onLinkRestored' | 'onOa' | 'onPrimaryChanged' | 'onStatus' | 'status' | 'username'
>

/** Everybody in the user's organisations. */
export class OrgDirectoryStore extends Store<OrgDirectoryView> {
  #newest = 0
  readonly #scheduler = refreshScheduler({ run: () => this.refreshOrgDirectory({ quiet: true }) })

  constructor(private readonly signIn: SignedIn<Ctl>) {
    const stored = readImAux(signIn.me, 'orgDir')
    const orgs = readOrgs(stored)
    const isKnown = Array.isArray(stored) && hasAllMembers(orgs)
    super({ orgs, isKnown, isLoaded: false, isLoading: false, error: '' })
  }

  /** Loads them anew. What fails quietly leaves everything as it is. */
  async refreshOrgDirectory({ quiet = false } = {}) {
    const { ctl, isCurrent, me } = this.signIn
    if (!ctl.httpAuth()) return
    const run = ++this.#newest
    // A quiet run that starts while a loud one waits turns loud itself: the older run returns
    // below without clearing `isLoading`, so the newer one has to.
    const isQuiet = quiet && !this.snapshot().isLoading
    if (!isQuiet) this.change({ isLoading: true, error: '' })
    const get = async (path: string) => (await this.signIn.ask('GET', path)) ?? {}
    const loaded = await loadOrgDirectory(
      () => get('/app/oa/orgs'),
      (id) => get(`/app/oa/orgs/${encodeURIComponent(id)}`),
    )
    // A newer run has started meanwhile and will report instead; an older answer must not
    // overwrite it.
    if (run !== this.#newest) return
    if (!isCurrent()) return this.change({ isLoading: false })
    const orgs = mergeOrgDirectory(this.snapshot().orgs, loaded)
    const { error = '' } = loaded
    // Without a list of organisations the stored copy stays. With one, the merged list is written,
    // so members known from before survive a failed member request.
    if (loaded.organizations) writeImAux(me, 'orgDir', orgs)
    this.takeLoaded({
      orgs,
      ...(loaded.organizations && { isKnown: hasAllMembers(orgs) }),
      ...(!error && { isLoaded: true }),
      ...((!isQuiet || !error) && { isLoading: false, error }),
    })
  }

  /** Something may have changed: the app came back, the link was restored. */
  reconcile = (force = false) => this.#scheduler.reconcile(force)

  /**
   * False during a load, so that no second one is asked for on top of it.
   */
  #isLacking = () => {
    const { error, isLoaded, isLoading } = this.snapshot()
    return !isLoading && (!isLoaded || error !== '')
  }

  protected override whileHeard() {
    const { ctl } = this.signIn
    // Following the frames also subscribes to that store, which therefore keeps polling until this
    // stop is called.
    const stops = [
      oaOrgStoreFor(ctl).onFrame(({ event }) => void (event === 'org' && this.#scheduler.notify())),
      ctl.onLinkRestored(() => this.reconcile(!this.snapshot().isLoaded || this.snapshot().error !== '')),
      ctl.onPrimaryChanged(() => this.reconcile(true)),
    ]
    if (this.snapshot().isLoaded) this.reconcile()
    else void this.refreshOrgDirectory()
    // Comes after the first load has begun: that call sets `isLoading` before its first await,
    // provided there is a sign-in to ask with.
    stops.push(whileMissing(this.#isLacking, () => this.reconcile(true)))
    return () => {
      for (const stop of stops) stop()
    }
  }
}

/**
 * An empty member list counts as loaded, a missing one does not; with no organisations at all the
 * answer is true.
 */
const hasAllMembers = (orgs: readonly OrgEntry[]) => orgs.every(({ members }) => members)

/**
 * Stored data may have any shape. Entries without an id are dropped, and `members` is left out
 * unless it is an array, as `hasAllMembers` reads its absence as not loaded.
 */
const readOrgs = (stored: unknown): OrgEntry[] =>
  (Array.isArray(stored) ? stored : []).flatMap((org) => {
    const id = isRecord(org) && filledText(org.id)
    if (!id) return []
    const { members } = org
    return {
      id,
      name: givenName(org.name) ?? '',
      ...(Array.isArray(members) && { members: readOrgMembers(members) }),
    }
  })

export const orgDirectoryFor = perSignIn((_: Ctl, _account, signIn) => new OrgDirectoryStore(signIn))
