import type { KeyValueStore } from '#platform/keyValue.ts'
import type { FormValues } from '#shared/office/computedFields.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import type { LostSending } from '#shared/sync/LostAnswer.ts'
import { officeDrafts, officeDraftsIn } from '../../officeDrafts.ts'
import type { Entries, ItemRow, UploadedFile } from './entries.ts'
import { readLinkables } from './linkable.ts'

/** Sent, and nobody knows whether it arrived. */
export type LostFiling = LostSending<FormValues>

interface Lists {
  rows: Entries['rows']
  links: Entries['links']
  files: Entries['files']
}

/** A form that isn't filed yet. It outlives the page. */
export interface KeptForm extends Lists, Pick<Entries, 'approvers' | 'values'> {
  /** The fields as JSON: with others it means nothing. */
  fields: string
  lost?: LostFiling | undefined
}

const texts = (rows: unknown) => readRows(rows, filledText)
const recordOf = (value: unknown) => (isRecord(value) ? value : {})

function readItem(row: unknown): ItemRow | undefined {
  const id = isRecord(row) ? finiteNumber(row.id) : undefined
  return id === undefined ? undefined : { id, cells: recordOf((row as ItemRow).cells) }
}

function readFile(row: unknown): UploadedFile | undefined {
  const { id, name } = recordOf(row)
  return typeof id === 'string' && typeof name === 'string' ? { id, name } : undefined
}

const readMap = <Row>(value: unknown, readList: (rows: unknown) => readonly Row[]) =>
  new Map(Object.entries(recordOf(value)).map(([key, rows]) => [key, readList(rows)]))

function readForm(value: unknown): KeptForm | undefined {
  if (!isRecord(value) || typeof value.fields !== 'string') return
  const lost = isRecord(value.lost) && {
    what: recordOf(value.lost.what),
    earlier: texts(value.lost.earlier),
  }
  return {
    fields: value.fields,
    values: recordOf(value.values),
    approvers: texts(value.approvers),
    rows: readMap(value.rows, (rows) => readRows(rows, readItem)),
    links: readMap(value.links, readLinkables),
    files: readMap(value.files, (rows) => readRows(rows, readFile)),
    ...(lost && { lost }),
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

const parts = { subject: 'forms', read: readForm, clean: written } as const

export const keptForms = (storage: KeyValueStore, account: string) => officeDraftsIn(storage, account, parts)

export const keptFormsOf = officeDrafts(parts)
