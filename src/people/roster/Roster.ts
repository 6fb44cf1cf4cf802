import { systemClock } from '#platform/clock.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import { lookNowAndLater } from '#shared/sync/late.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { whileMissing } from '#shared/sync/whileMissing.ts'
import { forgetColleagueAvatar, ingestColleagueAvatars } from '../faces/colleagues/AgentAvatarStore.ts'
import { oaOrgStoreFor } from '../organisations/OaOrgStore.ts'
import { type AiColleague, type ColleagueGroup, readColleagueGroups, readColleagues } from './colleague.ts'
import { colleagueGroupCache, colleagueRosterCache } from './KeptLists.ts'

export interface RosterView {
  rows: readonly AiColleague[]
  groups: readonly ColleagueGroup[]
  /** Nothing is known yet. */
  loading: boolean
  /** The last load failed: what is shown may be old. */
  errored: boolean
  /** Why, in the relay's words. */
  error?: string
  signedOut: boolean
}

export const colleagueRequestTimeoutMs = 15_000

type Ctl = Pick<
  MultiNodeController,
  | 'account'
  | 'httpAuth'
  | 'onColleagues'
  | 'onIm'
  | 'onLinkRestored'
  | 'onOa'
  | 'onPrimaryChanged'
  | 'onStatus'
  | 'status'
  | 'username'
>

/** The AI colleagues of the signed-in account, as the relay and this phone know them. */
export class Roster extends Store<RosterView> {
  readonly #reload = new Reload((turn) => this.#load(turn))
  /** What the phone has kept counts until the relay has answered. */
  #isAnswered = false

  constructor(
    private readonly signIn: SignedIn<Ctl>,
    private readonly kept = { rows: colleagueRosterCache, groups: colleagueGroupCache },
  ) {
    super({ rows: [], groups: [], loading: true, errored: false, signedOut: false })
    void this.#showKept()
  }

  refreshColleagueList = () => this.#reload.refresh()

  async #showKept() {
    const { kept } = this
    const { me } = this.signIn
    const [rows, groups] = await Promise.all([kept.rows.read(me), kept.groups.read(me)])
    if (this.#isAnswered) return
    this.change({ ...(groups && { groups }), ...(rows && { rows, loading: false }) })
  }

  protected override whileHeard() {
    const { refreshColleagueList: refresh } = this
    const { ctl, onRelayKnown } = this.signIn
    const again = () => void refresh()
    const stops = [
      onRelayKnown(again),
      ctl.onColleagues(lookNowAndLater(systemClock, again)),
      ctl.onIm(({ event, username }) => {
        const id = event === 'avatar' && /^agent:(?!assistant:)(.+)/.exec(username ?? '')?.[1]
        if (!id) return
        forgetColleagueAvatar(id)
        again()
      }),
      ctl.onPrimaryChanged(again),
      ctl.onLinkRestored(again),
      oaOrgStoreFor(ctl).onFrame(({ event }) => void (event === 'org' && refresh())),
      whileMissing(() => this.snapshot().errored, refresh),
    ]
    again()
    return () => {
      for (const stop of stops) stop()
    }
  }

  async #load(turn: LoadTurn) {
    const { kept } = this
    const { ask, ctl, isCurrent, me } = this.signIn
    if (!ctl.httpAuth()) {
      // An iPhone shows the app before a relay is found: whoever has a name is signed in all the same.
      if (!me) this.change({ loading: false, errored: false, signedOut: true })
      return
    }
    const question = { as: 'account', timeoutMs: colleagueRequestTimeoutMs } as const
    const reply = await ask('GET', '/app/colleagues', question)
    if (turn.isOutdated() || !reply) return
    if (!reply.ok) return this.change({ loading: false, errored: true, error: reply.error, signedOut: false })
    const { colleagues, groups: told } = reply.ok
    const rows = await this.#withoutForeignOa(readColleagues(colleagues))
    if (turn.isOutdated() || !isCurrent()) return
    const groups = Array.isArray(told) && readColleagueGroups(told)
    this.#isAnswered = true
    this.takeLoaded({ rows, ...(groups && { groups }), loading: false, errored: false, signedOut: false })
    if (Array.isArray(colleagues)) ingestColleagueAvatars(colleagues)
    void kept.rows.write(me, rows)
    if (groups) void kept.groups.write(me, groups)
  }

  /** The relay also lists the office assistant to people without an organisation. */
  async #withoutForeignOa(rows: readonly AiColleague[]) {
    if (!rows.some(({ kind }) => kind === 'oa')) return rows
    const organisations = oaOrgStoreFor(this.signIn.ctl)
    await organisations.refresh()
    const { loaded, orgs } = organisations.snapshot()
    return loaded && orgs.length === 0 ? rows.filter(({ kind }) => kind !== 'oa') : rows
  }
}

/** The colleagues; nothing while nobody can tell who they are. */
export const knownColleagues = ({ errored, loading, rows, signedOut }: RosterView) =>
  rows.length > 0 || !(errored || loading || signedOut) ? rows : undefined

/** The roster of whoever is signed in. */
export const rosterFor = perSignIn((_: Ctl, _account, signIn) => new Roster(signIn))

/** Whether a conversation is one with an AI colleague, as far as this phone knows. */
export const isKnownColleagueSession = (ctl: Ctl, sessionId: string) =>
  sessionId !== '' &&
  rosterFor(ctl)
    .snapshot()
    .rows.some((row) => row.sessionId === sessionId)

/** Whether it is the conversation with the office's assistant, as far as this phone knows. */
export const isOaSession = (ctl: Ctl, sessionId: string) =>
  rosterFor(ctl)
    .snapshot()
    .rows.some((row) => row.kind === 'oa' && row.sessionId === sessionId)

export async function clearColleagueCaches() {
  await Promise.all([colleagueRosterCache.clear(), colleagueGroupCache.clear()])
}
