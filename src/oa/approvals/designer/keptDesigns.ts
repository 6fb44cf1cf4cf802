/*
 * Keeps an unsaved design together with the state it was begun from, and lays it over the newest
 * state of the kind when the editor opens again. What comes from storage is unknown data, so the
 * `read…` functions rebuild it piece by piece before `keptDesignOf` uses it. That function
 * compares the two kept states to find what was changed, and hands the editor a draft along with
 * `keep` and `drop`.
 */
import { readOaRole } from '#shared/office/members.ts'
import { filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { fieldKinds } from '../../forms/formFields.ts'
import type { Organisation } from '../../Organisation.ts'
import { officeDrafts } from '../../officeDrafts.ts'
import { readFormField, readFormula } from '../../readApprovalTypes.ts'
import type { FieldDraft } from '../form/fieldDrafts.ts'
import { type ApprovalTypeDraft, type StepDraft, toTypeDraft } from './typeDraft.ts'

/** A kind of approval that isn't saved yet. */
interface KeptDesign {
  draft: ApprovalTypeDraft
  /** What it began with. */
  first: ApprovalTypeDraft
}

/**
 * Serves members, departments, roles, copies, approvers and options alike.
 */
const texts = (rows: unknown) => readRows(rows, filledText)

function readField(value: unknown): FieldDraft | undefined {
  // A kind that isn't in `fieldKinds` makes the whole field unreadable, as does an id that isn't a
  // finite number.
  const kind = isRecord(value) && fieldKinds.find((known) => known === value.kind)
  const id = isRecord(value) ? finiteNumber(value.id) : undefined
  if (!kind || id === undefined) return
  const { fields, key, label, linkType, options, optionsText, required } = value
  const [minItems, maxItems] = [value.minItems, value.maxItems].map(finiteNumber)
  const formula = readFormula(value.formula)
  const stored = readFormField(value.stored)
  // Optional properties are set only where the kept field had them, so reading adds none that
  // would look like a change.
  return {
    id,
    key: textOf(key),
    label: textOf(label),
    kind,
    required: required === true,
    optionsText: textOf(optionsText),
    ...(options !== undefined && { options: texts(options) }),
    ...(linkType !== undefined && { linkType: textOf(linkType) }),
    ...(Array.isArray(fields) && { fields: readRows(fields, readField) }),
    ...(minItems !== undefined && { minItems }),
    ...(maxItems !== undefined && { maxItems }),
    ...(formula && { formula }),
    ...(stored && { stored }),
  }
}

function readStep(value: unknown): StepDraft | undefined {
  const id = isRecord(value) ? finiteNumber(value.id) : undefined
  if (!isRecord(value) || id === undefined) return
  // Anything but `any` is read as `all`, the stricter of the two.
  return { id, approvers: texts(value.approvers), mode: value.mode === 'any' ? 'any' : 'all' }
}

function readDraft(value: unknown): ApprovalTypeDraft | undefined {
  if (!isRecord(value) || !isRecord(value.visibility)) return
  const { cc, fields, icon, name, steps, visibility } = value
  return {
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
  }
}

function readDesign(value: unknown): KeptDesign | undefined {
  // Both are needed: without `first` nobody could tell what was changed.
  const [draft, first] = isRecord(value) ? [value.draft, value.first].map(readDraft) : []
  return draft && first && { draft, first }
}

const designsOf = officeDrafts({ subject: 'designs', read: readDesign })

/** What somebody has changed, over what others have made of the rest since. */
function over(newest: ApprovalTypeDraft, { draft, first }: KeptDesign): ApprovalTypeDraft {
  // Compares whole parts: one edited field makes all of `fields` count as changed. If only the
  // name went from A to B while others changed name and fields, the result has B and their fields.
  const parts = Object.keys(draft) as (keyof ApprovalTypeDraft)[]
  const changed = parts.filter((part) => !sameJson(draft[part], first[part]))
  return { ...newest, ...Object.fromEntries(changed.map((part) => [part, draft[part]])) }
}

/** What is being designed outlives the page, and changes that others have saved meanwhile. */
export function keptDesignOf(organisation: Organisation, initial: OaApprovalType | undefined) {
  const designs = designsOf(organisation.ctl)
  // A new kind has the id '', so an organisation has one kept design for new kinds and one for
  // each existing kind.
  const id = JSON.stringify([organisation.id, initial?.id ?? ''])
  const first = toTypeDraft(initial)
  const kept = designs.get(id)
  const draft = kept ? over(first, kept) : first
  // `isOverNewer` stays false if the kept design adds nothing to the newest state, as there is
  // nothing left to warn about.
  return {
    first,
    /** To go on with. */
    draft,
    /** Others have changed the kind since this was written. */
    isOverNewer: kept !== undefined && !sameJson(kept.first, first) && !sameJson(draft, first),
    // Stores the state of this opening as the new beginning, so later changes are measured against
    // what others had made by then.
    keep: (draft: ApprovalTypeDraft) => designs.keep(id, { draft, first }),
    drop: () => designs.drop(id),
  }
}
