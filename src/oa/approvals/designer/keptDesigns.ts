import { fieldKinds } from '#shared/office/formFields.ts'
import { readOaRole } from '#shared/office/members.ts'
import { filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import type { Organisation } from '../../Organisation.ts'
import { officeDrafts } from '../../officeDrafts.ts'
import { readFormula } from '../../readApprovalTypes.ts'
import type { FieldDraft } from '../form/fieldDrafts.ts'
import type { ApprovalTypeDraft, StepDraft } from './typeDraft.ts'

/** A kind of approval that isn't saved yet. */
interface KeptDesign {
  draft: ApprovalTypeDraft
  /** The kind as it was before, as JSON: over another one it means nothing. */
  over: string
}

const texts = (rows: unknown) => readRows(rows, filledText)

function readField(value: unknown): FieldDraft | undefined {
  const kind = isRecord(value) && fieldKinds.find((known) => known === value.kind)
  const id = isRecord(value) ? finiteNumber(value.id) : undefined
  if (!kind || id === undefined) return
  const { fields, key, label, linkType, optionsText, required } = value
  const [minItems, maxItems] = [value.minItems, value.maxItems].map(finiteNumber)
  const formula = readFormula(value.formula)
  return {
    id,
    key: textOf(key),
    label: textOf(label),
    kind,
    required: required === true,
    optionsText: textOf(optionsText),
    ...(linkType !== undefined && { linkType: textOf(linkType) }),
    ...(Array.isArray(fields) && { fields: readRows(fields, readField) }),
    ...(minItems !== undefined && { minItems }),
    ...(maxItems !== undefined && { maxItems }),
    ...(formula && { formula }),
  }
}

function readStep(value: unknown): StepDraft | undefined {
  const id = isRecord(value) ? finiteNumber(value.id) : undefined
  if (!isRecord(value) || id === undefined) return
  return { id, approvers: texts(value.approvers), mode: value.mode === 'any' ? 'any' : 'all' }
}

function readDesign(value: unknown): KeptDesign | undefined {
  if (!isRecord(value) || !isRecord(value.draft) || !isRecord(value.draft.visibility)) return
  const { cc, fields, icon, name, steps, visibility } = value.draft
  return {
    over: textOf(value.over),
    draft: {
      name: textOf(name),
      icon: textOf(icon),
      fields: readRows(fields, readField),
      visibility: {
        all: visibility.all === true,
        members: texts(visibility.members),
        departments: texts(visibility.departments),
        roles: texts(visibility.roles).map(readOaRole),
      },
      steps: readRows(steps, readStep),
      cc: texts(cc),
    },
  }
}

const designsOf = officeDrafts({ subject: 'designs', read: readDesign })

/** What is being designed outlives the page. */
export function keptDesignOf(organisation: Organisation, initial: OaApprovalType | undefined) {
  const designs = designsOf(organisation.ctl)
  const id = JSON.stringify([organisation.id, initial?.id ?? ''])
  const over = JSON.stringify(initial ?? '')
  return {
    read() {
      const known = designs.get(id)
      return known?.over === over ? known.draft : undefined
    },
    keep: (draft: ApprovalTypeDraft) => designs.keep(id, { draft, over }),
    drop: () => designs.drop(id),
  }
}
