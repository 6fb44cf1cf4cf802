/*
 * Checks what was filled in and turns it into the body for the relay. gapsIn is a generator, so a
 * caller that wants only the first problem can stop there, while formToSend checks nothing and
 * silently leaves out files without an id. Both read the same Entries and pass numbers through
 * withPlainNumbers, so the digits that are judged are the digits that are sent. Files of a detail
 * row live in the shared files map under the slot that slotOf builds, not in the row's cells.
 */
import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { type FormValues, formValue, orderProblem } from '../../forms/computedFields.ts'
import { isEmptyFormValue, needsNumber, parseDecimal } from '../../forms/decimals.ts'
import type { OaFormField } from '../../forms/formFields.ts'
import { type Entries, holdsFiles, type ItemRow, slotOf, withPlainNumbers } from './entries.ts'

/** Something that has to be put right first. */
export interface Gap {
  /** Where it is; nothing for what isn't one field. */
  slot?: string
  message: string
}

export const mostItems = 20
/**
 * A required group without minItems needs 1 row and takes up to 20; with minItems 3 it needs 3,
 * required or not.
 */
export const rowRange = ({ maxItems = mostItems, minItems = 0, required }: OaFormField) => ({
  min: Math.max(minItems, required ? 1 : 0),
  max: maxItems,
})

function* groupGaps(group: OaFormField, { files, rows }: Entries): Generator<Gap> {
  const { min, max } = rowRange(group)
  const items = rows.get(group.key) ?? []
  if (items.length < min || items.length > max) {
    const words = fillPlaceholders(tr('需要 {min}–{max} 行有效明细'), { min, max })
    yield { message: `${group.label}: ${words}` }
  }
  for (const [at, { cells, id }] of items.entries()) {
    const row = { group: group.key, id }
    for (const field of group.fields ?? []) {
      if (!field.required || field.kind === 'computed') continue
      const slot = slotOf(field.key, row)
      const isEmpty = holdsFiles(field)
        ? !files.get(slot)?.length
        : isEmptyFormValue(formValue(cells, field.key))
      // The message counts places and the slot uses the row's id: once row 2 of three is removed,
      // the row with id 3 is called 2 but keeps its slot.
      if (isEmpty)
        yield { slot, message: `${group.label} ${at + 1} · ${field.label}: ${tr('是必填项').trim()}` }
    }
    yield* wrongNumbers(group.fields ?? [], cells, row)
    yield* orderGaps(group.fields ?? [], cells, row)
  }
}

function* wrongNumbers(
  fields: readonly OaFormField[],
  values: FormValues,
  row?: { group: string; id: number },
) {
  // Normalised first, so that "1,200" is judged as "1200".
  const plain = withPlainNumbers(fields, values)
  for (const { key, kind, label } of fields) {
    const value = formValue(plain, key)
    if (kind === 'number' && !isEmptyFormValue(value) && !parseDecimal(value))
      yield { slot: slotOf(key, row), message: needsNumber(label) }
  }
}

function* orderGaps(fields: readonly OaFormField[], values: FormValues, row?: { group: string; id: number }) {
  for (const { formula, label } of fields) {
    if (formula?.op !== 'duration_minutes') continue
    const message = orderProblem(formula, values, label)
    // Points at the end field, since nobody can type into the computed one.
    if (message) yield { slot: slotOf(formula.end, row), message }
  }
}

function isEmptyField(field: OaFormField, { files, links, values }: Entries) {
  if (field.kind === 'link') return !links.get(field.key)?.length
  return holdsFiles(field) ? !files.get(field.key)?.length : isEmptyFormValue(formValue(values, field.key))
}

/** What is missing or can't be, from the top of the form. */
export function* gapsIn(fields: readonly OaFormField[], entries: Entries): Generator<Gap> {
  for (const field of fields) {
    if (field.kind === 'group') yield* groupGaps(field, entries)
    else if (field.kind !== 'computed' && field.required && isEmptyField(field, entries))
      yield { slot: field.key, message: `${field.label}: ${tr('是必填项').trim()}` }
  }
  yield* wrongNumbers(fields, entries.values)
  yield* orderGaps(fields, entries.values)
  // fileIds drops files without an id, so a form with a pending upload would otherwise go out
  // incomplete without a word.
  for (const [slot, files] of entries.files)
    if (!files.every(({ id }) => id)) yield { slot, message: tr('还有附件没有上传，请重试或移除') }
}

const fileIds = ({ files }: Entries, slot: string) => (files.get(slot) ?? []).flatMap(({ id }) => id ?? [])

function rowToSend(group: OaFormField, { cells, id }: ItemRow, entries: Entries): FormValues {
  const files = (group.fields ?? [])
    .filter(holdsFiles)
    .map(({ key }) => [key, fileIds(entries, slotOf(key, { group: group.key, id }))])
  return { ...withPlainNumbers(group.fields ?? [], cells), ...Object.fromEntries(files) }
}

function listToSend(field: OaFormField, entries: Entries) {
  if (field.kind === 'group')
    return (entries.rows.get(field.key) ?? []).map((row) => rowToSend(field, row, entries))
  if (field.kind === 'link') return (entries.links.get(field.key) ?? []).map(({ id }) => id)
  return holdsFiles(field) ? fileIds(entries, field.key) : undefined
}

/** The form as the relay keeps it. Computed fields are its own business. */
export function formToSend(fields: readonly OaFormField[], entries: Entries): FormValues {
  const lists = fields.flatMap((field) => {
    // Undefined marks a field that is no list. An empty list is kept, so a form without chosen
    // links still sends links: [].
    const list = listToSend(field, entries)
    return list ? [[field.key, list] as const] : []
  })
  return { ...withPlainNumbers(fields, entries.values), ...Object.fromEntries(lists) }
}
