import { tr } from '#i18n/locale.ts'
import { type OaOrgStore, oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { isUncertain } from '#shared/RequestKeys.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { unconfirmedText } from '../papers/sendOnce.ts'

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
    orgName: filledText(row.orgName) ?? org,
    invitedBy: readOaPerson(row.invitedBy) ?? { username: '' },
    memberCount: finiteNumber(row.memberCount) ?? 0,
  }
}

interface JoiningView {
  invitations: readonly OaInvitation[]
  /** What the user wants to call an organisation that isn't founded yet. */
  newName: string
}

/** An organisation to be, and the ids of those that were there before it. */
interface Founding {
  name: string
  earlier: ReadonlySet<string>
}

/** The ways into an organisation: being invited to one, and founding one. */
export class Joining extends Store<JoiningView> {
  readonly #invitations = new Reload((turn) => this.#load(turn))
  /** Nobody knows whether the relay has carried it out. */
  #unsure: Founding | undefined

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
    const reply = await this.#ask('POST', '/app/oa/invites/respond', { org, accept })
    await this.refresh()
    // A second try of the same request is refused, though the first has done it.
    const isDone = accept
      ? this.orgs.snapshot().orgs.some(({ id }) => id === org)
      : !this.snapshot().invitations.some((invitation) => invitation.org === org)
    if (!reply || (!reply.ok && !isDone)) return reply?.error
    return tr(accept ? '已加入企业' : '已婉拒邀请')
  }

  /** The answer is why there is no new organisation; nothing when there is one. */
  async create(name: string): Promise<string | undefined> {
    await this.orgs.refresh()
    if (this.#unsure?.name !== name || this.#founded(this.#unsure).length === 0) {
      const trouble = await this.#found(name)
      if (trouble !== undefined) return trouble
    }
    this.#unsure = undefined
    this.type('')
  }

  async #found(name: string) {
    const { loaded, orgs } = this.orgs.snapshot()
    const founding = loaded ? { name, earlier: new Set(orgs.map(({ id }) => id)) } : undefined
    const reply = await this.#ask('POST', '/app/oa/orgs', { name })
    if (!reply) return ''
    if (!reply.ok && !isUncertain(reply)) return reply.error
    await this.refresh()
    const [one, ...twins] = this.#founded(founding)
    if (!reply.ok && !one) {
      this.#unsure = founding
      return unconfirmedText(reply.error)
    }
    // A browser repeats a request by itself when the line breaks before its answer.
    for (const { id } of twins) await this.#ask('DELETE', `/app/oa/orgs/${encodeURIComponent(id)}`)
    if (twins.length > 0) await this.refresh()
  }

  #founded = (founding: Founding | undefined) =>
    this.orgs.snapshot().orgs.filter(({ id, name }) => name === founding?.name && !founding.earlier.has(id))

  #ask = (method: string, path: string, body?: object) => this.signIn.ask(method, path, { as: 'oa', body })

  protected override whileHeard() {
    const stops = [
      this.orgs.onFrame(({ event }) => void (event === 'org' && this.refresh())),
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
