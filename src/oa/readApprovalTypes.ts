/*
 * Turns untyped rows into approval types, replacing or leaving out what lacks the expected shape.
 * readType builds each type from the readers for fields, formulas, steps and visibility. Beside
 * this lenient reading, isKnownField and isKnownStep go over the raw values to see whether
 * something would be lost; if so, the type is marked hasUnknownParts. A type without an id is
 * dropped, whereas one with unknown parts stays.
 */
import { type OaRole, readOaPerson } from '#shared/office/members.ts'
import {
  fieldsOf,
  filledText,
  finiteNumber,
  idOf,
  isRecord,
  listOf,
  readRows,
  textOf,
} from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { OaApprovalType, OaFlowStep } from './approvalType.ts'
import { type FormFormula, fieldKinds, type OaFieldKind, type OaFormField } from './forms/formFields.ts'

/**
 * Widened to unknown so that includes accepts an unchecked value; satisfies still checks the
 * entries against OaRole.
 */
const roles: readonly unknown[] = ['owner', 'admin', 'member'] satisfies OaRole[]
const kinds: readonly unknown[] = fieldKinds

const texts = (rows: unknown) => readRows(rows, filledText)

export function readFormula(value: unknown): FormFormula | undefined {
  if (!isRecord(value)) return
  // The operands are taken out by name, so later carries just the properties unknown here. An
  // operand that belongs to another op isn't passed on: a sum that also has a left comes back
  // without it.
  const { breakEnd, breakStart, end, group, left, op, right, source, sources, start, ...later } = value
  // There is no default: an unknown op gives undefined, which isKnownField notices in a computed
  // field.
  switch (op) {
    case 'amount_uppercase':
      return { ...later, op, source: textOf(source) }
    case 'sum':
      return { ...later, op, sources: texts(sources), ...(filledText(group) && { group: textOf(group) }) }
    case 'product':
      return { ...later, op, left: textOf(left), right: textOf(right) }
    case 'duration_minutes':
      return {
        ...later,
        op,
        start: textOf(start),
        end: textOf(end),
        ...(filledText(breakStart) && { breakStart: textOf(breakStart) }),
        ...(filledText(breakEnd) && { breakEnd: textOf(breakEnd) }),
      }
  }
}

/** A field that this app doesn't know is left out; the others of its form stay. */
export function readFormField(value: unknown): OaFormField | undefined {
  if (!isRecord(value) || !filledText(value.key) || !kinds.includes(value.kind)) return
  // As in readFormula, later keeps extra properties, while those taken out return only after a
  // check. Options that aren't an array are therefore absent from the result, not an empty list.
  const {
    fields,
    formula: given,
    linkType: linked,
    maxItems: most,
    minItems: least,
    options,
    ...later
  } = value
  const linkType = idOf(linked)
  const [minItems, maxItems] = [least, most].map(finiteNumber)
  const formula = readFormula(given)
  return {
    ...later,
    key: textOf(value.key),
    label: givenName(value.label) ?? '',
    kind: value.kind as OaFieldKind,
    required: value.required === true,
    ...(Array.isArray(options) && { options: texts(options) }),
    ...(linkType && { linkType }),
    ...(Array.isArray(fields) && { fields: readRows(fields, readFormField) }),
    ...(minItems !== undefined && { minItems }),
    ...(maxItems !== undefined && { maxItems }),
    ...(formula && { formula }),
  }
}

/** Whether a field comes back whole when its form is saved from here. */
function isKnownField(value: unknown): boolean {
  const field = readFormField(value)
  if (!field || !isRecord(value)) return false
  // A computed field whose op is, say, "average" is still read, but without its formula, so it
  // counts as not known. Nested fields are checked raw in the same way, and one unknown field
  // among them is enough.
  const hasLostFormula = field.kind === 'computed' && isRecord(value.formula) && !field.formula
  return !hasLostFormula && (!Array.isArray(value.fields) || value.fields.every(isKnownField))
}

function readStep(value: unknown): OaFlowStep | undefined {
  if (!isRecord(value)) return
  // A mode other than "any" is read as "all". "quorum" would thus become "all", and isKnownStep
  // reports that as a loss, while a missing mode passes as known.
  return { approvers: readRows(value.approvers, readOaPerson), mode: value.mode === 'any' ? 'any' : 'all' }
}

/** Whether it keeps its approvers when its flow is saved from here. */
const isKnownStep = (value: unknown) =>
  isRecord(value) &&
  ['any', 'all'].includes(String(value.mode ?? 'all')) &&
  listOf(value.approvers).every(readOaPerson)

function readVisibility(value: unknown): OaApprovalType['visibility'] {
  if (!isRecord(value)) return
  return {
    all: value.all === true,
    members: readRows(value.members, readOaPerson),
    departments: readRows(value.departments, idOf),
    roles: readRows(value.roles, (role) => (roles.includes(role) ? (role as OaRole) : undefined)),
  }
}

/** The relay tells its abilities for each kind; whether approvals can be linked it may tell for all at once. */
function readType(value: unknown, shared: Readonly<Record<string, unknown>>): OaApprovalType | undefined {
  const id = isRecord(value) && idOf(value.id)
  if (!id) return
  const flow = isRecord(value.flow) ? value.flow : {}
  const own = isRecord(value.capabilities) ? value.capabilities : {}
  const visibility = readVisibility(value.visibility)
  // The raw lists are checked here, since the lists read below have already lost their unknown
  // rows. A role "guest", for instance, is left out of visibility.roles and makes isWhole false.
  const isWhole =
    listOf(value.fields).every(isKnownField) &&
    listOf(flow.steps).every(isKnownStep) &&
    listOf(fieldsOf(value.visibility).roles).every((role) => roles.includes(role))
  // The type's own approvalLinks wins when it is there: false stays false even if shared says
  // true, while null or a missing value falls back on shared. The other abilities don't look at
  // shared. Flow rules are passed on unread as long as they are an array.
  return {
    id,
    name: givenName(value.name) ?? '',
    icon: textOf(value.icon),
    category: textOf(value.category),
    fields: readRows(value.fields, readFormField),
    ...(!isWhole && { hasUnknownParts: true }),
    ...(visibility && { visibility }),
    flow: {
      steps: readRows(flow.steps, readStep),
      cc: readRows(flow.cc, readOaPerson),
      ...(Array.isArray(flow.rules) && { rules: flow.rules }),
    },
    capabilities: {
      iconUpdate: own.iconUpdate === true,
      approvalFormV2: own.approvalFormV2 === true,
      approvalLinks: (own.approvalLinks ?? shared.approvalLinks) === true,
      flowPreview: own.flowPreview === true,
    },
  }
}

export const readApprovalTypes = (rows: unknown, shared: Readonly<Record<string, unknown>> = {}) =>
  readRows(rows, (row) => readType(row, shared))
