import { tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import { type Page, Pages } from '#shared/sync/Pages.ts'
import { Reload } from '#shared/sync/Reload.ts'
import type { Organisation } from '../../Organisation.ts'
import { type OaApproval, readApproval } from '../approval.ts'
import { OpenApproval } from '../detail/OpenApproval.ts'
import { fetchApproval } from '../fetchApproval.ts'

export type ApprovalBox = 'all' | 'cc' | 'done' | 'mine' | 'todo'

export interface ApprovalListFilter {
  box: ApprovalBox
  /** The id of a type; empty for all of them, as below. */
  type: string
  status: string
  /** "2026-07". */
  month: string
  archived: boolean
}

interface InboxView {
  filter: ApprovalListFilter
  /** The one whose card is unfolded. */
  opened?: OpenApproval
  /** An approval that a notice or a link named, and why it can't be shown. */
  missing?: { id: string; error: string }
}

const approvalPageSize = 30

export const noChoice = { type: '', status: '', month: '', archived: false }

export const isNarrowed = ({ archived, month, status, type }: ApprovalListFilter) =>
  archived || `${type}${status}${month}` !== ''

function approvalListQuery(
  org: string,
  { archived, box, month, status, type }: ApprovalListFilter,
  offset = 0,
  limit = approvalPageSize,
) {
  const query = new URLSearchParams({
    org,
    box,
    ...(type && { type }),
    ...(status && { status }),
    ...(month && { month }),
    ...(archived && { archived: '1' }),
    offset: String(offset),
    limit: String(limit),
  })
  return query.toString()
}

type Asked = Pick<Organisation, 'ask' | 'id'>

/** Some approvals of a list from an offset on; nothing once somebody has signed out. It fails with a text for the user. */
export async function fetchApprovals(
  { ask, id }: Asked,
  filter: ApprovalListFilter,
  offset = 0,
  limit = approvalPageSize,
  trouble = '审批列表暂时无法加载',
): Promise<Page<OaApproval, number> | undefined> {
  const reply = await ask('GET', `/app/oa/approvals?${approvalListQuery(id, filter, offset, limit)}`)
  if (!reply) return
  const rows: unknown = reply.ok?.approvals
  if (!Array.isArray(rows)) throw new Error(reply.error || tr(trouble))
  const hasMore = reply.ok?.more === true && rows.length > 0
  return {
    rows: rows.flatMap((row) => readApproval(row) ?? []),
    ...(hasMore && { next: offset + rows.length }),
  }
}

/** The approvals that concern somebody: which of them are listed, and which one is open. */
export class ApprovalInbox extends Store<InboxView> {
  readonly list: Pages<OaApproval, number>
  readonly #reload: Reload
  #sought = 0

  constructor(
    private readonly organisation: Organisation,
    box: ApprovalBox = 'todo',
  ) {
    super({ filter: { box, ...noChoice } })
    this.list = new Pages<OaApproval, number>({
      idOf: ({ id }) => id,
      fetch: (offset) => fetchApprovals(organisation, this.snapshot().filter, offset),
    })
    this.#reload = new Reload(this.list.reload)
  }

  reload = () => this.#reload.refresh()

  protected override whileHeard() {
    void this.reload()
    return this.organisation.onChanged(() => void this.reload())
  }

  /** Lists others. */
  show = (changes: Partial<ApprovalListFilter>) => {
    const filter = { ...this.snapshot().filter, ...changes }
    this.change({ filter, opened: undefined, missing: undefined })
    void this.list.restart()
  }

  open = (approval: OaApproval) => {
    this.#sought++
    this.change({ opened: new OpenApproval(this.organisation, approval.id, approval), missing: undefined })
  }

  fold = () => this.change({ opened: undefined })

  /** Looks for an approval that may be in no list; nothing when it can't be shown, or once another one is wanted. */
  find = async (id: string) => {
    const turn = ++this.#sought
    const found = await fetchApproval(this.organisation, id, undefined, '审批不存在或无权查看')
    if (!found || turn !== this.#sought) return
    if (found.error !== undefined) this.change({ missing: { id, error: found.error } })
    return found.approval
  }
}

/** Where the user has filed something, they see it next. */
export const hasJustFiled = new WeakSet<Organisation>()

/** What is listed, newest first and with the open one in any case, by the days on which it was filed. */
export function approvalDays(listed: readonly OaApproval[], opened?: OaApproval) {
  const isListed = listed.some(({ id }) => id === opened?.id)
  const known = listed.map((row) => (row.id === opened?.id ? opened : row))
  const rows = [...known, ...(opened && !isListed ? [opened] : [])].sort((a, b) => b.createdAt - a.createdAt)
  const days = new Map<string, OaApproval[]>()
  for (const row of rows) {
    const key = approvalDayKey(row.createdAt)
    const day = days.get(key)
    if (day) day.push(row)
    else days.set(key, [row])
  }
  return [...days].map(([key, approvals]) => ({ key, approvals }))
}

/** "2026-07-03", as the phone's calendar has it. */
function approvalDayKey(time: number) {
  const day = new Date(time)
  const parts = [day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, '0'))
  return [day.getFullYear(), ...parts].join('-')
}
