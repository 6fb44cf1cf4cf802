/*
 * Turns the contents of an approval into labelled entries, and each entry into one line of text.
 * The entries come either from rows given by the relay, each checked on its own, or from bare form
 * values matched by key with the fields of a type. Both ways yield the same shape, which
 * formFieldText renders. For a group it goes through rowText, which calls formFieldText again for
 * each cell.
 */
import { formatFieldValue } from '#shared/office/fieldDates.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { computedNumberText } from '#shared/text/numbers.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { type FormValues, formValue } from '../../forms/computedFields.ts'
import { isEmptyFormValue } from '../../forms/decimals.ts'
import { fieldKinds, type OaFieldKind, type OaFormField } from '../../forms/formFields.ts'
import { readFormField } from '../../readApprovalTypes.ts'

/** One value of an approval, with what is needed to show it. */
export interface OaFormEntry extends Pick<OaFormField, 'fields' | 'formula' | 'key' | 'kind' | 'label'> {
  value: unknown
}

const kinds: readonly unknown[] = fieldKinds

function readEntry(row: unknown): OaFormEntry | undefined {
  if (!isRecord(row) || typeof row.key !== 'string') return
  // An unknown kind falls back to text, so the row is still shown; only a row that is no record or
  // has no string key is refused.
  const kind = kinds.includes(row.kind) ? (row.kind as OaFieldKind) : 'text'
  const { fields, formula } = readFormField({ ...row, kind }) ?? {}
  return {
    key: row.key,
    label: filledText(row.label) ?? row.key,
    kind,
    value: row.value,
    ...(fields && { fields }),
    ...(formula && { formula }),
  }
}

/** The relay's own view of an approval's form, unless it gave none. */
export const readFormView = (rows: unknown) => (Array.isArray(rows) ? readRows(rows, readEntry) : undefined)

interface Filed {
  /** An approval knows its type by name only. */
  typeName: string
  form: FormValues
  formView?: readonly OaFormEntry[]
}

/** What an approval's form holds; without the relay's own view it is put together from the type as it is now. */
export function approvalFormView(
  { form, formView, typeName }: Filed,
  types: readonly OaApprovalType[],
): readonly OaFormEntry[] {
  if (formView) return formView
  const type = types.find(({ name }) => name === typeName)
  // With no type of that name the map is empty, and each value is shown as text under its bare
  // key.
  const byKey = new Map(type?.fields.map((field) => [field.key, field]))
  // The form's own keys decide which entries there are and in what order, so a field of the type
  // without a key in the form gets none.
  return Object.entries(form).map(([key, value]) => {
    const { fields, formula, kind = 'text', label = key } = byKey.get(key) ?? {}
    return {
      key,
      label,
      kind,
      value: kind === 'link' ? '—' : value,
      ...(fields && { fields }),
      ...(formula && { formula }),
    }
  })
}

/**
 * A row that is no record is read as an empty one, so the labels of its fields still appear.
 */
function rowText({ fields = [] }: OaFormEntry, row: unknown, tr: Translate) {
  const values = isRecord(row) ? row : {}
  return fields
    .map((field) => `${field.label}:${formFieldText({ ...field, value: formValue(values, field.key) }, tr)}`)
    .join('；')
}

const isPlain = (value: unknown) => value !== undefined && value !== null && typeof value !== 'object'

/**
 * An array passes only if each item is plain, which an empty one does too; objects and nested
 * arrays end as a dash.
 */
const isShowable = (value: unknown) => (Array.isArray(value) ? value.every(isPlain) : isPlain(value))

/** A value of a form in one line. */
export function formFieldText(entry: OaFormEntry, tr: Translate): string {
  const { formula, kind, value } = entry
  if (kind === 'group' && Array.isArray(value))
    return value.map((row: unknown, at) => `${at + 1}. ${rowText(entry, row, tr)}`).join(' | ')
  // 100 minutes also read as 1.67 hours, and 90 as 1.5, since Number drops the trailing zero of
  // "1.50". Empty values are kept out because Number('') is 0 and would show as a real duration.
  if (kind === 'computed' && formula?.op === 'duration_minutes' && !isEmptyFormValue(value)) {
    const minutes = typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN
    if (Number.isFinite(minutes))
      return `${minutes} ${tr('分钟')}（${Number((minutes / 60).toFixed(2))} ${tr('小时')}）`
  }
  if (kind === 'image' || kind === 'file')
    return fillPlaceholders(tr('{n} 个附件'), { n: Array.isArray(value) ? value.length : 0 })
  if (kind === 'link' && typeof value !== 'string') return '—'
  if (typeof value === 'number') return computedNumberText(value)
  return isShowable(value) ? formatFieldValue(kind, value) : '—'
}
