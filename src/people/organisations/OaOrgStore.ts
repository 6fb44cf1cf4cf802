import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import type { OaEvent } from '#relay/socket/frames.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { Listeners } from '#shared/Listeners.ts'
import { oaTodoBadge } from '#shared/office/todoBadge.ts'
import { filledText, givenCount, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { laterLooks } from '#shared/sync/late.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** An organisation of mine, with what waits for me there. */
export interface OaOrgSummary {
  id: string
  name: string
  memberCount: number
  /** Approvals that wait for me. */
  todo: number
  /** My own approvals that went on unseen. */
  mineUpdated: number
  /** Approvals copied to me that went on unseen. */
  ccUpdated: number
}

export interface OaOrgSnapshot {
  orgs: readonly OaOrgSummary[]
  /** The one to open first. */
  primaryOrg?: string
  /** What waits in all of them. */
  count: number
  /** Nothing waits, but something went on. */
  dot: boolean
  loaded: boolean
  loading: boolean
  /** Of the last load; empty while offline. */
  error: string
  /** Grows with each load that succeeded. */
  revision: number
}

const pollMs = 60_000
const burstMs = 100
const timeoutMs = 15_000

const blank: OaOrgSnapshot = {
  orgs: [],
  count: 0,
  dot: false,
  loaded: false,
  loading: false,
  error: '',
  revision: 0,
}

type Ctl = Pick<
  MultiNodeController,
  'account' | 'httpAuth' | 'onLinkRestored' | 'onOa' | 'onPrimaryChanged' | 'onStatus' | 'status' | 'username'
>

const isOnline = ({ status }: Ctl) => isLinked(status)

/** The user's organisations, and the one door through which office screens hear what changes there. */
export class OaOrgStore extends Store<OaOrgSnapshot> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  readonly #frames = new Listeners<[OaEvent]>()
  readonly #changes = new Listeners<[org?: string]>()
  readonly #late = new Listeners()
  readonly #lookLater: () => void

  constructor(
    private readonly signIn: SignedIn<Ctl>,
    private readonly clock: Clock = systemClock,
  ) {
    super(blank)
    this.#lookLater = laterLooks(clock, () => {
      if (this.isLeft) return
      this.#changed()
      this.#late.tell()
    })
  }

  /** Loads once more; after a load under way when there is one. */
  refresh = () => this.#reload.refresh()

  /** The user has changed something of an organisation, or of all. */
  changed(org?: string) {
    this.#changed(org)
    this.#lookLater()
  }

  #changed(org?: string) {
    void this.#reload.restart()
    this.#changes.tell(org)
  }

  /** Everything that the relay tells of the offices. */
  onFrame = (listener: (event: OaEvent) => void) => this.#alsoFollow(this.#frames.add(listener))

  /** Something changed in an organisation; in any of them when none is named. */
  onChanged = (listener: (org?: string) => void) => this.#alsoFollow(this.#changes.add(listener))

  /** What was told some seconds ago shows by now in lists that lag. */
  onLate = (listener: () => void) => this.#alsoFollow(this.#late.add(listener))

  #alsoFollow(stop: () => void) {
    const unfollow = this.subscribe(() => {})
    return () => {
      stop()
      unfollow()
    }
  }

  protected override whileHeard() {
    const { clock } = this
    const { ctl } = this.signIn
    const polling = new VisiblePolling(this.refresh, pollMs, { clock })
    let cancelBurst = () => {}
    const stops = [
      ctl.onOa((event) => {
        cancelBurst()
        cancelBurst = clock.after(burstMs, () => void this.refresh())
        this.#frames.tell(event)
        this.#changes.tell(event.org)
        this.#lookLater()
      }),
      ctl.onStatus(() => void (isOnline(ctl) && this.refresh())),
      // What changed during an outage nobody has told.
      onLineBack(ctl, () => this.#changed()),
      ctl.onPrimaryChanged(() => void this.#reload.restart()),
    ]
    polling.start()
    return () => {
      for (const stop of stops) stop()
      cancelBurst()
      polling.stop()
      this.#reload.stop()
    }
  }

  async #load({ signal }: LoadTurn) {
    const { ask, ctl } = this.signIn
    if (!isOnline(ctl) || !ctl.httpAuth()) return
    this.change({ loading: true })
    const reply = await ask('GET', '/app/oa/orgs', { timeoutMs, signal })
    const orgs = reply?.ok && readOrgs(reply.ok.orgs)
    if (signal.aborted || !reply) return this.change({ loading: false })
    if (!orgs) {
      const error = reply.error ?? tr('企业信息暂时无法加载')
      return this.change({ loading: false, error: isOnline(ctl) ? error : '' })
    }
    this.change({
      orgs,
      primaryOrg: filledText(reply.ok.primaryOrg),
      ...oaTodoBadge(orgs),
      loaded: true,
      loading: false,
      error: '',
      revision: this.snapshot().revision + 1,
    })
  }
}

const readOrgs = (list: unknown): OaOrgSummary[] | undefined =>
  Array.isArray(list)
    ? list.flatMap((org) => {
        const id = isRecord(org) && filledText(org.id)
        if (!id) return []
        return {
          id,
          name: givenName(org.name) ?? id,
          memberCount: givenCount(org.memberCount) ?? 0,
          todo: givenCount(org.todo) ?? 0,
          mineUpdated: givenCount(org.mineUpdated) ?? 0,
          ccUpdated: givenCount(org.ccUpdated) ?? 0,
        }
      })
    : undefined

/** The store of whoever is signed in. */
export const oaOrgStoreFor = perSignIn((_: Ctl, _account, signIn) => new OaOrgStore(signIn))
