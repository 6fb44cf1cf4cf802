import { tr } from '#i18n/locale.ts'
import { type OaOrgStore, oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { troubleOf, unconfirmed } from '../papers/sendOnce.ts'

/** An organisation that asks the user to join. */
export interface OaInvitation {
  org: string
  orgName: string
  invitedBy: OaPerson
  memberCount: number
}

function readInvitation(row: unknown): OaInvitation | undefined {
  const org = isRecord(row) && filledText(row.org)
  if (!org) return
  return {
    org,
    orgName: givenName(row.orgName) ?? org,
    invitedBy: readOaPerson(row.invitedBy) ?? { username: '' },
    memberCount: finiteNumber(row.memberCount) ?? 0,
  }
}

interface JoiningView {
  invitations: readonly OaInvitation[]
  /** What the user wants to call an organisation that isn't founded yet. */
  newName: string
}

/** The ways into an organisation: being invited to one, and founding one. */
export class Joining extends Store<JoiningView> {
  readonly #invitations = new Reload((turn) => this.#load(turn))
  readonly #founding = new LostAnswer<string>({ find: ({ what }) => this.#named(what) })

  constructor(
    private readonly signIn: SignedIn<MultiNodeController>,
    private readonly orgs: OaOrgStore = oaOrgStoreFor(signIn.ctl),
  ) {
    super({ invitations: [], newName: '' })
  }

  type = (newName: string) => this.change({ newName })

  /** Asks for the invitations and the organisations anew. */
  refresh = async () => {
    await Promise.all([this.orgs.refresh(), this.#invitations.refresh()])
  }

  /** The answer is what to tell the user. */
  async respond({ org }: OaInvitation, accept: boolean): Promise<string | undefined> {
    const reply = await this.#post('/app/oa/invites/respond', { org, accept })
    await this.refresh()
    // A second try of the same request is refused, though the first has done it.
    const hasJoined = this.orgs.snapshot().orgs.some(({ id }) => id === org)
    const isOpen = this.snapshot().invitations.some((invitation) => invitation.org === org)
    const isDone = accept ? hasJoined : !isOpen && !hasJoined
    if (!reply || (!reply.ok && !isDone)) return reply?.error
    return tr(accept ? '已加入企业' : '已婉拒邀请')
  }

  /** The answer is why there is no new organisation; nothing when there is one. */
  async create(name: string): Promise<string | undefined> {
    const arrived = await this.#founding.arrived().catch(() => null)
    if (arrived === null) return unconfirmed().text
    if (arrived !== name) {
      const earlier = this.orgs.snapshot().orgs.map(({ id }) => id)
      const found = () => this.#post('/app/oa/orgs', { name })
      const answer = await this.#founding.send({ what: name, earlier }, found)
      if (!answer?.ok) return answer ? troubleOf(answer).text : ''
      await this.refresh()
    }
    this.type('')
  }

  /** The organisations of that name. */
  async #named(wanted: string) {
    const { revision: before } = this.orgs.snapshot()
    await this.orgs.refresh()
    const { error, orgs, revision } = this.orgs.snapshot()
    // While the app is connecting nothing is loaded, and nothing fails.
    if (error || revision === before) throw new Error(error)
    return orgs.flatMap(({ id, name }) => (name === wanted ? id : []))
  }

  #post = (path: string, body: object) => this.signIn.ask('POST', path, { as: 'oa', body })

  protected override whileHeard() {
    const stops = [
      this.orgs.onFrame(({ event }) => void (event === 'org' && this.refresh())),
      this.orgs.onLate(() => void this.#invitations.refresh()),
      this.signIn.ctl.onPrimaryChanged(() => void this.#invitations.restart()),
      this.signIn.ctl.onLinkRestored(() => void this.#invitations.refresh()),
    ]
    void this.refresh()
    return () => {
      for (const stop of stops) stop()
    }
  }

  async #load({ signal }: LoadTurn) {
    const reply = await this.signIn.ask('GET', '/app/oa/invites', { as: 'oa', signal })
    if (reply?.ok && !signal.aborted) this.change({ invitations: readRows(reply.ok.invites, readInvitation) })
  }
}

export const joiningFor = perSignIn((_: MultiNodeController, _account, signIn) => new Joining(signIn))
