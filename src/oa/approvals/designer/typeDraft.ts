import { tr } from '#i18n/locale.ts'
import type { OaRole } from '#shared/office/members.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import type { OaFormField } from '../../forms/formFields.ts'
import { type FieldDraft, toFieldDraft, toWireField } from '../form/fieldDrafts.ts'
import { validateFieldDrafts } from '../form/validateFieldDrafts.ts'

export interface Visibility {
  /** The lists then count for nothing, but are there again when that changes. */
  all: boolean
  members: readonly string[]
  departments: readonly string[]
  roles: readonly OaRole[]
}

export interface StepDraft {
  /** Tells it from the others when one goes. */
  id: number
  approvers: readonly string[]
  mode: 'all' | 'any'
}

/** A kind of approval while it is being designed. People are their account names. */
export interface ApprovalTypeDraft {
  name: string
  icon: string
  fields: readonly FieldDraft[]
  visibility: Visibility
  steps: readonly StepDraft[]
  cc: readonly string[]
}

const defaultVisibility: Visibility = { all: true, members: [], departments: [], roles: [] }

const names = (people: readonly { username: string }[]) => people.map(({ username }) => username)

export function toTypeDraft(type?: OaApprovalType): ApprovalTypeDraft {
  if (!type) return { name: '', icon: '', fields: [], visibility: defaultVisibility, steps: [], cc: [] }
  const { fields, flow, icon, name, visibility = defaultVisibility } = type
  return {
    name,
    icon,
    fields: fields.map(toFieldDraft),
    visibility: { ...visibility, members: names(type.visibility?.members ?? []) },
    steps: flow.steps.map(({ approvers, mode }, id) => ({ id, approvers: names(approvers), mode })),
    cc: names(flow.cc),
  }
}

/** What is sent to create or save a kind of approval. */
interface ApprovalTypeWrite {
  name: string
  icon?: string
  fields: readonly OaFormField[]
  /** Three empty lists let everybody start one. */
  visibility?: Omit<Visibility, 'all'>
  approvers: readonly Omit<StepDraft, 'id'>[]
  cc: readonly string[]
}

export interface Abilities {
  /** The relay knows detail rows, computed fields and who may see a kind. */
  formV2: boolean
  icon: boolean
}

export function toTypeWrite(draft: ApprovalTypeDraft, { formV2, icon }: Abilities): ApprovalTypeWrite {
  const { all, departments, members, roles } = draft.visibility
  return {
    name: draft.name.trim(),
    ...(icon && { icon: draft.icon }),
    fields: draft.fields.map(toWireField),
    ...(formV2 && {
      visibility: all ? { members: [], departments: [], roles: [] } : { members, departments, roles },
    }),
    approvers: draft.steps.map(({ approvers, mode }) => ({ approvers, mode })),
    cc: draft.cc,
  }
}

export const mostFields = 20
export const mostSteps = 10
export const mostPeople = 20

const isLong = ({ length }: readonly unknown[]) => length > mostPeople

/** Why it can't be saved yet; empty when it can. One problem at a time. */
export function validateTypeDraft(draft: ApprovalTypeDraft, formV2: boolean): string {
  const { cc, fields, name, steps, visibility } = draft
  const { all, departments, members, roles } = visibility
  const length = [...name.trim()].length
  if (length < 1 || length > 24) return tr('类型名须为 1–24 字')
  if (fields.length > mostFields) return tr('表单字段最多 20 个')
  const problem = validateFieldDrafts(fields)
  if (problem) return problem
  const isNew = !all || fields.some(({ kind }) => kind === 'group' || kind === 'computed')
  if (isNew && !formV2) return tr('当前服务不支持这些新配置，请更新服务后再保存')
  if (!all && members.length + departments.length + roles.length === 0)
    return tr('请选择至少一个可见成员、部门或角色，或改回全体成员')
  if (fields.some(({ kind, linkType }) => kind === 'link' && !linkType)) return tr('关联审批须选择目标类型')
  const isBroken = steps.some(({ approvers }) => approvers.length === 0 || isLong(approvers))
  return steps.length > mostSteps || isBroken || isLong(cc)
    ? tr('审批链最多 10 级，每级和抄送最多 20 人，节点不能为空')
    : ''
}
