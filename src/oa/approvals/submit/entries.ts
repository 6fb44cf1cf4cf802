import { dateFieldValue } from '#shared/office/fieldDates.ts'
import { isRecord, scalarText } from '#shared/records.ts'
import { writtenDigits } from '#shared/text/numbers.ts'
import { evaluateComputedFields, type FormValues, formValue } from '../../forms/computedFields.ts'
import { isEmptyFormValue } from '../../forms/decimals.ts'
import { isDateField, type OaFormField } from '../../forms/formFields.ts'
import type { LinkableApproval } from './linkable.ts'

/** A file of a field. */
export interface FormFile {
  /** Stays the same when the file arrives. */
  key: string
  name: string
  /** At the relay, once it is there. */
  id?: string
  /** When it came there. */
  at?: number
}

/** A row of a detail group. */
export interface ItemRow {
  /** Unlike its place it stays the same when another row goes. */
  id: number
  cells: FormValues
}

/** What stands in a form that is being filled in, by the fields' keys. */
export interface Entries {
  /** Texts as they were typed. */
  values: FormValues
  rows: ReadonlyMap<string, readonly ItemRow[]>
  links: ReadonlyMap<string, readonly LinkableApproval[]>
  /** By slot, since a row's cells hold files too. */
  files: ReadonlyMap<string, readonly FormFile[]>
  /** Account names in the order in which they decide. */
  approvers: readonly string[]
}

/** Names the place of a field's files; a field of a detail row says in which. */
export const slotOf = (key: string, row?: { group: string; id: number }) =>
  row ? `${row.group}.${row.id}.${key}` : key

export const holdsFiles = ({ kind }: OaFormField) => kind === 'image' || kind === 'file'

function seededRows({ fields = [], key }: OaFormField, seed: FormValues) {
  const given = formValue(seed, key)
  const kept = fields.filter((field) => field.kind !== 'computed' && !holdsFiles(field))
  return (Array.isArray(given) ? given : []).filter(isRecord).map((row, at) => ({
    id: at + 1,
    cells: seededValues(kept, row),
  }))
}

function seededValues(fields: readonly OaFormField[], seed: FormValues): FormValues {
  const given = fields.filter(({ key }) => !isEmptyFormValue(formValue(seed, key)))
  return Object.fromEntries(
    given.map((field) => {
      const value = seed[field.key]
      return [field.key, (isDateField(field) && dateFieldValue(value)) || scalarText(value)]
    }),
  )
}

/** The values with plain numbers, be they typed as "1,200" or "１２"; what is no number stays as it is. */
export function withPlainNumbers(fields: readonly OaFormField[], values: FormValues): FormValues {
  const numbers = fields.flatMap(({ key, kind }) => {
    const digits = kind === 'number' && writtenDigits(scalarText(formValue(values, key)))
    return digits ? [[key, digits]] : []
  })
  return { ...values, ...Object.fromEntries(numbers) }
}

const isTyped = ({ kind }: OaFormField) => !['computed', 'file', 'group', 'image', 'link'].includes(kind)

/** A form to begin with: empty, or with what an earlier approval held. Files and links are chosen anew. */
export function firstEntries(fields: readonly OaFormField[], seed: FormValues = {}): Entries {
  const groups = fields.filter(({ kind }) => kind === 'group')
  return {
    values: seededValues(fields.filter(isTyped), seed),
    rows: new Map(groups.map((group) => [group.key, seededRows(group, seed)])),
    links: new Map(),
    files: new Map(),
    approvers: [],
  }
}

export function isUntouched({ approvers, files, links, rows, values }: Entries) {
  const lists = [approvers, ...files.values(), ...links.values(), ...rows.values()]
  return lists.every(({ length }) => length === 0) && Object.values(values).every(isEmptyFormValue)
}

/** Shown values of the computed fields; nothing for a level that can't be computed as it stands. */
export interface Computed {
  values: FormValues | undefined
  /** By group, row for row. */
  rows: ReadonlyMap<string, readonly FormValues[] | undefined>
  /** Why a field can't be computed, by its slot. */
  problems: ReadonlyMap<string, string>
}

function attempt<Result>(compute: () => Result, failed: (error: Error) => void) {
  try {
    return compute()
  } catch (error) {
    failed(error as Error)
  }
}

/** A row stays the same object until something in it changes, and so does what was computed of it. */
const computedRows = new WeakMap<ItemRow, FormValues>()

export function computeEntries(fields: readonly OaFormField[], { rows, values }: Entries): Computed {
  const problems = new Map<string, string>()
  // A level is computed as a whole; where that fails, each field is tried by itself to tell which it is.
  const compute = (level: readonly OaFormField[], typed: FormValues, row?: { group: string; id: number }) => {
    const given = withPlainNumbers(level, typed)
    return attempt(
      () => evaluateComputedFields(level, given),
      () => {
        for (const { key } of level) {
          const itself = level.filter((field) => field.kind !== 'computed' || field.key === key)
          attempt(
            () => evaluateComputedFields(itself, given),
            ({ message }) => problems.set(slotOf(key, row), message),
          )
        }
      },
    )
  }
  const computeRow = (group: OaFormField, row: ItemRow) => {
    const known = computedRows.get(row)
    const computed = known ?? compute(group.fields ?? [], row.cells, { group: group.key, id: row.id })
    if (computed) computedRows.set(row, computed)
    return computed
  }
  const groups = fields.filter(({ kind }) => kind === 'group')
  const computed = new Map(
    groups.map((group) => {
      const ofRows = (rows.get(group.key) ?? []).map((row) => computeRow(group, row))
      return [group.key, ofRows.every((row) => row !== undefined) ? ofRows : undefined]
    }),
  )
  const isWhole = [...computed.values()].every((group) => group !== undefined)
  const whole = { ...values, ...Object.fromEntries(computed) }
  return { values: isWhole ? compute(fields, whole) : undefined, rows: computed, problems }
}
