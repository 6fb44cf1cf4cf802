import { calendarTime } from '#shared/beijingTime.ts'
import { isDeletedMember, type OaMember, type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, idOf, isRecord, readRows, textOf } from '#shared/records.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import type { FormValues } from '../forms/computedFields.ts'
import { type OaFormEntry, readFormView } from './form/formDisplay.ts'

/** One approver's part in a step. */
export interface ApprovalStepEntry {
  stepNo: number
  /** "pending", "approved", "rejected" or "skipped". */
  status: string
  approver: OaPerson
  actedAt?: number
  comment?: string
  /** Whether one approver of the step is enough. */
  mode: 'all' | 'any'
}

export interface OaApprovalComment {
  id: string
  author: OaPerson
  body: string
  createdAt: number
  canDelete: boolean
  /** Written by the relay itself. */
  isSystem: boolean
}

/** Another approval that this one draws on, or that draws on it. */
export interface LinkedApproval {
  id: string
  sn: string
  title?: string
  status: string
  /** In yuan. */
  allocated?: number
}

interface ApprovalFile {
  name: string
  size: number
}

export interface OaApproval {
  id: string
  /** The number that people know it by. */
  sn: string
  org?: string
  /** As it was called when the approval was filed; its type is found by it. */
  typeName: string
  initiator: OaPerson
  /** "pending", "approved", "rejected" or "cancelled". */
  status: string
  stepNo: number
  steps: readonly ApprovalStepEntry[]
  cc: readonly OaPerson[]
  createdAt: number
  form: FormValues
  formView?: readonly OaFormEntry[]
  files: ReadonlyMap<string, ApprovalFile>
  /** I may decide about it now. */
  canAct: boolean
  /** I filed it. */
  mine: boolean
  isArchived: boolean
  comments: readonly OaApprovalComment[]
  /** Others may draw money on it. */
  isBudget: boolean
  /** In yuan. */
  reimbursed?: number
  /** In yuan; nothing where the budget has no amount. */
  remaining?: number
  reimbursements: readonly LinkedApproval[]
  links: readonly LinkedApproval[]
}

const timeOf = (value: unknown) => calendarTime(value) ?? 0
const nobody: OaPerson = { username: '' }

function readStep(value: unknown): ApprovalStepEntry | undefined {
  const approver = isRecord(value) && readOaPerson(value.approver)
  if (!approver) return
  const actedAt = timeOf(value.actedAt)
  const comment = filledText(value.comment)
  return {
    stepNo: finiteNumber(value.stepNo) ?? 0,
    status: textOf(value.status),
    approver,
    mode: value.mode === 'any' ? 'any' : 'all',
    ...(actedAt && { actedAt }),
    ...(comment && { comment }),
  }
}

function readComment(value: unknown): OaApprovalComment | undefined {
  const id = isRecord(value) && idOf(value.id)
  if (!id) return
  return {
    id,
    author: readOaPerson(value.author) ?? nobody,
    body: textOf(value.body),
    createdAt: timeOf(value.createdAt),
    canDelete: value.canDelete === true,
    isSystem: value.system === true,
  }
}

function readLink(value: unknown): LinkedApproval | undefined {
  const id = isRecord(value) && idOf(value.id)
  if (!id) return
  const title = filledText(value.title)
  const allocated = finiteNumber(value.allocated)
  return {
    id,
    sn: textOf(value.sn),
    status: textOf(value.status),
    ...(title && { title }),
    ...(allocated !== undefined && { allocated }),
  }
}

const readFiles = (value: unknown): ReadonlyMap<string, ApprovalFile> =>
  new Map(
    Object.entries(isRecord(value) ? value : {}).flatMap(([id, file]) =>
      isRecord(file) ? [[id, { name: textOf(file.name), size: finiteNumber(file.size) ?? 0 }]] : [],
    ),
  )

/** Whoever files one could turn letters around with such marks, and an amount with them. */
export const withoutMarks = <Value>(value: Value): Value =>
  value && JSON.parse(withoutDirectionMarks(JSON.stringify(value)))

export function readApproval(given: unknown): OaApproval | undefined {
  const value = withoutMarks(given)
  const id = isRecord(value) && idOf(value.id)
  if (!id) return
  const org = idOf(value.org)
  const formView = readFormView(value.formView)
  const [reimbursed, remaining] = [value.reimbursed, value.remaining].map(finiteNumber)
  return {
    id,
    sn: textOf(value.sn),
    typeName: textOf(value.typeName),
    initiator: readOaPerson(value.initiator) ?? nobody,
    status: textOf(value.status),
    stepNo: finiteNumber(value.stepNo) ?? 0,
    steps: readRows(value.steps, readStep),
    cc: readRows(value.cc, readOaPerson),
    createdAt: timeOf(value.createdAt),
    form: isRecord(value.form) ? value.form : {},
    files: readFiles(value.files),
    canAct: value.canAct === true,
    mine: value.mine === true,
    isArchived: Boolean(value.archivedAt),
    comments: readRows(value.comments, readComment),
    isBudget: value.reimbursementEligible === true,
    reimbursements: readRows(value.reimbursements, readLink),
    links: readRows(value.links, readLink),
    ...(org && { org }),
    ...(formView && { formView }),
    ...(reimbursed !== undefined && { reimbursed }),
    ...(remaining !== undefined && { remaining }),
  }
}

export const isPending = ({ status }: Pick<OaApproval, 'status'>) => status === 'pending'

/** Its present step waits for this account, which may then also hand it on. */
export function isAwaitingMyApproval(approval: OaApproval, me: string) {
  const isMine = ({ approver, status, stepNo }: ApprovalStepEntry) =>
    stepNo === approval.stepNo &&
    status === 'pending' &&
    !approver.agent &&
    approver.username.toLowerCase() === me.toLowerCase()
  return isPending(approval) && approval.steps.some(isMine)
}

export const activeMembers = (members: readonly OaMember[]) =>
  members.filter((member) => !isDeletedMember(member))
