import { tr } from '#i18n/locale.ts'
import { type OaOrgStore, oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'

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

/** The ways into an organisation: being invited to one, and founding one. */
export class Joining extends Store<{ invitations: readonly OaInvitation[] }> {
  readonly #invitations = new Reload((turn) => this.#load(turn))

  constructor(
    private readonly signIn: SignedIn<MultiNodeController>,
    private readonly orgs: OaOrgStore = oaOrgStoreFor(signIn.ctl),
  ) {
    super({ invitations: [] })
  }

  /** Asks for the invitations and the organisations anew. */
  refresh = async () => {
    await Promise.all([this.orgs.refresh(), this.#invitations.refresh()])
  }

  /** The answer is what to tell the user. */
  async respond({ org }: OaInvitation, accept: boolean): Promise<string | undefined> {
    const reply = await this.#ask('POST', '/app/oa/invites/respond', { org, accept })
    await this.refresh()
    return reply && (reply.error ?? tr(accept ? '已加入企业' : '已婉拒邀请'))
  }

  /** The answer is why there is no new organisation; nothing when there is one. */
  async create(name: string): Promise<string | undefined> {
    const { loaded, orgs: before } = this.orgs.snapshot()
    const reply = await this.#ask('POST', '/app/oa/orgs', { name })
    await this.refresh()
    if (!reply || reply.ok) return
    const isUnclear = reply.status === undefined || reply.status >= 500
    if (!isUnclear) return reply.error
    const isNew = ({ id }: { id: string }) => loaded && !before.some((org) => org.id === id)
    const isThere = this.orgs.snapshot().orgs.some((org) => org.name === name && isNew(org))
    return isThere ? undefined : `${reply.error} ${tr('结果未确认，请关闭后刷新核实，不要重复保存。')}`
  }

  #ask = (method: string, path: string, body?: object) => this.signIn.ask(method, path, { as: 'oa', body })

  protected override whileHeard() {
    const stops = [
      this.orgs.onFrame(({ event }) => void (event === 'org' && this.refresh())),
      this.signIn.ctl.onPrimaryChanged(() => void this.#invitations.restart()),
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
