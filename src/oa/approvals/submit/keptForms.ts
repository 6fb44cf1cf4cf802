/*
 * Stores unfinished forms as drafts and fits them back onto a form that may have changed since. On
 * the way out the maps become plain objects; on the way in readForm rebuilds them and checks what
 * it finds, as stored JSON may hold anything. entriesFor then compares the fields saved with the
 * draft against the current ones and keeps only entries whose field is still filled in the same
 * way.
 */
import { parseJson } from '#shared/json.ts'
import { fieldsOf, filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { LostSending } from '#shared/sync/LostAnswer.ts'
import type { FormValues } from '../../forms/computedFields.ts'
import type { OaFormField } from '../../forms/formFields.ts'
import { officeDrafts } from '../../officeDrafts.ts'
import { readFormField } from '../../readApprovalTypes.ts'
import type { Entries, FormFile, ItemRow } from './entries.ts'
import { readLinkables } from './linkable.ts'

export interface FiledForm {
  form: FormValues
  /** Only where whoever files it chooses them. */
  approvers?: readonly string[]
}

/** Sent, and nobody knows whether it arrived. */
export type LostFiling = LostSending<FiledForm & { sentAt: number }>

interface Lists {
  rows: Entries['rows']
  links: Entries['links']
  files: Entries['files']
}

/** A form that isn't filed yet. It outlives the page. */
export interface KeptForm extends Lists, Pick<Entries, 'approvers' | 'values'> {
  /** The fields for which it was filled in, as JSON. */
  fields: string
  lost?: LostFiling | undefined
}

const texts = (rows: unknown) => readRows(rows, filledText)

/**
 * A row without a finite id is given up, because the slots of its files are built from that id.
 */
function readItem(row: unknown): ItemRow | undefined {
  const id = isRecord(row) ? finiteNumber(row.id) : undefined
  return id === undefined ? undefined : { id, cells: fieldsOf((row as ItemRow).cells) }
}

function readFile(row: unknown): FormFile | undefined {
  const { name, ...file } = fieldsOf(row)
  const id = filledText(file.id)
  // A file that is known only by its id uses that as its key. One without an id may still come
  // back, and gapsIn holds up the filing until it has one.
  const key = filledText(file.key) ?? id
  if (!key || typeof name !== 'string') return
  const at = finiteNumber(file.at)
  return { key, name, ...(id && { id, ...(at !== undefined && { at }) }) }
}

const readMap = <Row>(value: unknown, readList: (rows: unknown) => readonly Row[]) =>
  new Map(Object.entries(fieldsOf(value)).map(([key, rows]) => [key, readList(rows)]))

function readLost(value: unknown): LostFiling | undefined {
  const { earlier, what } = fieldsOf(value)
  const { approvers, form, sentAt } = fieldsOf(what)
  // Without the form there is nothing to compare with what the relay has, so the whole record is
  // dropped; a missing time only becomes 0.
  if (!isRecord(form)) return
  return {
    what: {
      form,
      sentAt: finiteNumber(sentAt) ?? 0,
      ...(Array.isArray(approvers) && { approvers: texts(approvers) }),
    },
    earlier: texts(earlier),
  }
}

function readForm(value: unknown): KeptForm | undefined {
  if (!isRecord(value) || typeof value.fields !== 'string') return
  const lost = readLost(value.lost)
  return {
    fields: value.fields,
    values: fieldsOf(value.values),
    approvers: texts(value.approvers),
    rows: readMap(value.rows, (rows) => readRows(rows, readItem)),
    links: readMap(value.links, readLinkables),
    files: readMap(value.files, (rows) => readRows(rows, readFile)),
    ...(lost && { lost }),
  }
}

/** What decides whether entries still fit. Labels, limits, formulas and what newer relays add have no part in that. */
const filledAs = ({ fields, kind, linkType, options }: OaFormField): readonly unknown[] => [
  kind,
  fields?.map((field) => [field.key, filledAs(field)]),
  linkType,
  options,
]

/** What was filled in and still has its place, now that somebody may have changed the form. */
export function entriesFor(fields: readonly OaFormField[], kept: KeptForm): Entries {
  const before = readRows(parseJson(kept.fields), readFormField)
  const keys = fields.flatMap((field) => {
    const old = before.find(({ key }) => key === field.key)
    // The whole field counts, nested ones included: a new option in a select drops the choice
    // made, and a changed cell in a group drops its rows and their files.
    return old && sameJson(filledAs(old), filledAs(field)) ? field.key : []
  })
  // The dot keeps neighbours apart: "items.1.photo" belongs to items, a slot "items2" does not.
  const hasPlace = ([slot]: readonly [string, unknown]) =>
    keys.some((key) => slot === key || slot.startsWith(`${key}.`))
  const { approvers, files, links, rows, values } = kept
  return {
    approvers,
    values: Object.fromEntries(Object.entries(values).filter(hasPlace)),
    rows: new Map([...rows].filter(hasPlace)),
    links: new Map([...links].filter(hasPlace)),
    files: new Map([...files].filter(hasPlace)),
  }
}

/** Maps as JSON can hold them. */
const written = ({ files, links, rows, ...form }: KeptForm) =>
  ({
    ...form,
    rows: Object.fromEntries(rows),
    links: Object.fromEntries(links),
    files: Object.fromEntries(files),
  }) as unknown as KeptForm

/**
 * JSON.stringify turns a Map into {}, so without clean the rows, links and files would be lost.
 */
export const formDrafts = { subject: 'forms', read: readForm, clean: written } as const

export const keptFormsOf = officeDrafts(formDrafts)
