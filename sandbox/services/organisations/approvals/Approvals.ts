import { stateOf } from '../../../core/stateOf.ts'
import type { World } from '../../../core/world.ts'
import type { ApprovalType } from '../approvalTypes.ts'
import { type Organisation, organisationsIn, tellOffice } from '../state.ts'
import { fenOf } from './computed.ts'

interface StepEntry {
  stepNo: number
  status: 'approved' | 'pending' | 'rejected' | 'skipped'
  /** A user name, or that of an AI colleague. */
  approver: string
  mode: 'all' | 'any'
  actedAt?: number
  comment?: string
}

export interface Comment {
  readonly id: number
  author: string
  body: string
  createdAt: number
  system?: true
}

export interface Approval {
  readonly id: string
  readonly sn: string
  /** As it was when this was filed. */
  readonly type: Pick<ApprovalType, 'fields' | 'id' | 'name'>
  readonly initiator: string
  status: 'approved' | 'cancelled' | 'pending' | 'rejected'
  stepNo: number
  steps: StepEntry[]
  cc: string[]
  createdAt: number
  form: Record<string, unknown>
  /** Of files that were sent to the relay. */
  files: string[]
  /** Other approvals that this one draws on, with the money that it takes from each. */
  links: { id: string; allocated: number | null }[]
  comments: Comment[]
  archivedAt?: number
  /** Who hasn't seen yet how it went on. */
  news: Set<string>
}

/** What somebody files; whoever decides about it was settled before. */
export interface Filing extends Pick<Approval, 'form' | 'initiator' | 'type'> {
  steps: readonly { approvers: readonly string[]; mode: 'all' | 'any' }[]
  cc?: readonly string[]
  files?: readonly string[]
  links?: Approval['links']
  createdAt?: number
}

let numbered = 0
let comments = 0

export const nextCommentId = () => ++comments

const initials = new Map([
  ['报销', 'BX'],
  ['请假', 'QJ'],
  ['出差', 'CC'],
  ['付款', 'FK'],
  ['用印', 'YY'],
])

/** All that was filed at one organisation, and how decisions about it go on. */
export class Approvals {
  readonly all: Approval[] = []

  constructor(
    private readonly world: World,
    private readonly organisation: Organisation,
  ) {}

  find(id: string) {
    return this.all.find((approval) => approval.id === id)
  }

  file(filing: Filing) {
    const { cc = [], files = [], form, initiator, links = [], type } = filing
    const { createdAt = this.world.clock.now() } = filing
    const number = ++numbered
    const day = new Date(createdAt + 8 * 3_600_000).toISOString().slice(0, 10).replaceAll('-', '')
    const approval: Approval = {
      id: `approval-${number}`,
      sn: `${initials.get(type.name) ?? 'SP'}-${day}-${String(number).padStart(2, '0')}`,
      type: structuredClone({ id: type.id, name: type.name, fields: type.fields }),
      initiator,
      status: 'pending',
      stepNo: 1,
      steps: filing.steps.flatMap(({ approvers, mode }, at) =>
        approvers.map((approver) => ({ stepNo: at + 1, status: 'pending' as const, approver, mode })),
      ),
      cc: [...cc],
      createdAt,
      form,
      files: [...files],
      links,
      comments: [],
      news: new Set(),
    }
    this.all.push(approval)
    this.tell('todo', approval, this.awaited(approval))
    this.tell('update', approval, [initiator])
    return approval
  }

  /** Whoever may decide about it now. */
  awaited({ status, stepNo, steps }: Approval) {
    if (status !== 'pending') return []
    return steps
      .filter((entry) => entry.stepNo === stepNo && entry.status === 'pending')
      .map(({ approver }) => approver)
  }

  decide(approval: Approval, who: string, verdict: 'approved' | 'rejected', comment: string) {
    const { stepNo, steps } = approval
    const present = steps.filter((entry) => entry.stepNo === stepNo)
    const mine = present.find(({ approver, status }) => approver === who && status === 'pending')!
    Object.assign(mine, { status: verdict, actedAt: this.world.clock.now(), ...(comment && { comment }) })
    if (verdict === 'rejected') this.finish(approval, 'rejected')
    else if (mine.mode === 'any' || present.every(({ status }) => status !== 'pending')) {
      for (const entry of present) if (entry.status === 'pending') entry.status = 'skipped'
      const next = steps.find((entry) => entry.stepNo > stepNo)
      if (next) approval.stepNo = next.stepNo
      else this.finish(approval, 'approved')
    }
    this.progressed(approval)
  }

  finish(approval: Approval, status: Approval['status']) {
    approval.status = status
    if (status !== 'cancelled') for (const name of approval.cc) approval.news.add(name)
  }

  /** The one who filed it hears of it, and so do all who have something to do with it. */
  progressed(approval: Approval) {
    approval.news.add(approval.initiator)
    this.tell('todo', approval, this.awaited(approval))
    this.tell('update', approval, this.concerned(approval))
  }

  concerned({ cc, initiator, steps }: Approval) {
    return [...new Set([initiator, ...steps.map(({ approver }) => approver), ...cc])]
  }

  /** What waits for somebody, and what went on unseen. */
  countsFor(name: string) {
    const news = this.all.filter((approval) => approval.news.has(name))
    const mine = news.filter(({ initiator }) => initiator === name).length
    const todo = this.all.filter((approval) => this.awaited(approval).includes(name)).length
    return { todo, mineUpdated: mine, ccUpdated: news.length - mine }
  }

  /** Those that draw money on it, with how much each takes. */
  drawnOn({ id }: Approval) {
    return this.all.flatMap((approval) => {
      const link = approval.links.find((candidate) => candidate.id === id)
      const isLive = approval.status === 'approved' || approval.status === 'pending'
      return link && isLive ? { approval, allocated: link.allocated } : []
    })
  }

  /** In yuan; null where no amount was filed. */
  remaining(approval: Approval) {
    const amount = fenOf(approval.form.amount ?? approval.form.total ?? Number.NaN)
    return Number.isFinite(amount) ? (amount - fenOf(this.reimbursed(approval))) / 100 : null
  }

  reimbursed(approval: Approval) {
    return this.drawnOn(approval).reduce((sum, { allocated }) => sum + fenOf(allocated), 0) / 100
  }

  tell(event: 'todo' | 'update', { id }: Approval, to: readonly string[]) {
    tellOffice(this.world, this.organisation, event, { approval: id, to })
  }
}

const perWorld = stateOf((_: World) => new Map<string, Approvals>())

export function approvalsOf(world: World, organisation: Organisation) {
  const known = perWorld(world).get(organisation.id)
  if (known) return known
  const approvals = new Approvals(world, organisation)
  perWorld(world).set(organisation.id, approvals)
  return approvals
}

/** An approval wherever it was filed, with the organisation. */
export function approvalIn(world: World, id: string) {
  for (const organisation of organisationsIn(world).values()) {
    const approvals = approvalsOf(world, organisation)
    const approval = approvals.find(id)
    if (approval) return { approval, approvals, organisation }
  }
}
