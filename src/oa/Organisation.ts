import { tr } from '#i18n/locale.ts'
import { type OaOrgStore, type OaOrgSummary, oaOrgStoreFor } from '#people/organisations/OaOrgStore.ts'
import type { Question } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import {
  type OaDepartment,
  type OaMember,
  type OaRole,
  readOaDepartments,
  readOaMember,
  readOaRole,
} from '#shared/office/members.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import type { OaApprovalType } from './approvalType.ts'
import { readApprovalTypes } from './readApprovalTypes.ts'

/** Who was invited and hasn't answered. */
interface OaPendingInvite {
  username: string
  invitedBy: string
}

/** Who belongs to an organisation, and what I may do there. */
interface OaOrgDetail {
  members: readonly OaMember[]
  departments: readonly OaDepartment[]
  jobTitles: readonly string[]
  invites: readonly OaPendingInvite[]
  myRole: OaRole
  /** I may handle salaries and set real names. */
  myPayroll: boolean
}

interface Loaded {
  isReady: boolean
  isLoading: boolean
  /** Of the last load; what was there before stays. */
  error: string
}

export interface OrganisationView extends OaOrgDetail {
  /** How the members and my role were loaded. */
  detail: Loaded
  types: readonly OaApprovalType[]
  /** What the relay can do for approvals. */
  capabilities: Readonly<Record<string, unknown>>
  typeList: Loaded
}

const untouched: Loaded = { isReady: false, isLoading: false, error: '' }

const blank: OrganisationView = {
  members: [],
  departments: [],
  jobTitles: [],
  invites: [],
  myRole: 'member',
  myPayroll: false,
  detail: untouched,
  types: [],
  capabilities: {},
  typeList: untouched,
}

const readInvite = (row: unknown): OaPendingInvite | undefined =>
  isRecord(row) && typeof row.username === 'string'
    ? { username: row.username, invitedBy: filledText(row.invitedBy) ?? '' }
    : undefined

/** One organisation, for as long as the same person is signed in. What its views share is here; each may ask it anew. */
export class Organisation extends Store<OrganisationView> {
  /** The requests that concern it begin with this. */
  readonly path: string
  readonly #detail = new Reload((turn) => this.#loadDetail(turn))
  readonly #types = new Reload((turn) => this.#loadTypes(turn))

  constructor(
    readonly signIn: SignedIn<MultiNodeController>,
    readonly id: string,
    private readonly orgs: OaOrgStore = oaOrgStoreFor(signIn.ctl),
  ) {
    super(blank)
    this.path = `/app/oa/orgs/${encodeURIComponent(id)}`
  }

  get ctl() {
    return this.signIn.ctl
  }

  /** Its name, and what waits there; nothing once it is gone from the list. */
  get summary(): OaOrgSummary | undefined {
    return this.orgs.snapshot().orgs.find(({ id }) => id === this.id)
  }

  /** Asks the relay; nothing comes back once somebody has signed out. */
  ask = (method: string, path: string, question?: Question) =>
    this.signIn.ask(method, path, { as: 'oa', ...question })

  /** Who belongs to it and my role there. */
  reloadRole = () => this.#detail.refresh()

  reloadTypes = () => this.#types.refresh()

  /** The user has changed something here: lists and badges are asked for anew. */
  changed = () => this.orgs.changed(this.id)

  /** Something may have changed here, on this phone or elsewhere; during an outage nobody would have heard. */
  onChanged = (listener: () => void) =>
    this.orgs.onChanged((org) => {
      if (org === undefined || org === this.id) listener()
    })

  protected override whileHeard() {
    const reload = () => {
      void this.reloadRole()
      void this.reloadTypes()
    }
    // The list of organisations is asked for again and again: with it comes another try of what has failed here.
    const tryAgain = () => {
      const { detail, typeList } = this.snapshot()
      if (detail.error) void this.reloadRole()
      if (typeList.error) void this.reloadTypes()
    }
    reload()
    const stops = [this.onChanged(reload), this.orgs.subscribe(tryAgain)]
    return () => {
      for (const stop of stops) stop()
    }
  }

  async #loadDetail({ signal }: LoadTurn) {
    const { detail } = this.snapshot()
    this.change({ detail: { ...detail, isLoading: true } })
    const reply = await this.ask('GET', this.path, { signal })
    if (!reply) return this.change({ detail: { ...detail, isLoading: false } })
    const { departments, invites, jobTitles, members, myPayroll, myRole } = reply.ok ?? {}
    if (!Array.isArray(members) || !Array.isArray(departments)) {
      const error = reply.error || tr('成员信息暂时无法加载')
      return this.change({ detail: { ...detail, isLoading: false, error } })
    }
    this.change({
      members: readRows(members, readOaMember),
      departments: readOaDepartments(departments),
      jobTitles: readRows(jobTitles, filledText),
      invites: readRows(invites, readInvite),
      myRole: readOaRole(myRole),
      myPayroll: myPayroll === true,
      detail: { isReady: true, isLoading: false, error: '' },
    })
    // Whatever else was asked for in the meantime has failed as well.
    if (detail.error) this.changed()
  }

  async #loadTypes({ signal }: LoadTurn) {
    const { typeList } = this.snapshot()
    this.change({ typeList: { ...typeList, isLoading: true } })
    const reply = await this.ask('GET', `${this.path}/types`, { signal })
    if (!reply) return this.change({ typeList: { ...typeList, isLoading: false } })
    if (!Array.isArray(reply.ok?.types)) {
      const error = reply.error || tr('审批类型暂时无法加载')
      return this.change({ typeList: { ...typeList, isLoading: false, error } })
    }
    const capabilities = isRecord(reply.ok.capabilities) ? reply.ok.capabilities : {}
    this.change({
      types: readApprovalTypes(reply.ok.types, capabilities),
      capabilities,
      typeList: { isReady: true, isLoading: false, error: '' },
    })
  }
}

const organisations = perSignIn((_: MultiNodeController, _account, signIn) => {
  const known = new Map<string, Organisation>()
  return (id: string) => {
    const organisation = known.get(id) ?? new Organisation(signIn, id)
    known.set(id, organisation)
    return organisation
  }
})

/** Components read it with `useController`, and so go over to the next sign-in's. */
export const organisationFor = (ctl: MultiNodeController, id: string) => organisations(ctl)(id)
