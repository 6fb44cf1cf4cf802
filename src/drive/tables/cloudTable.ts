import { filledText, finiteNumber, idOf, isRecord, readRows } from '#shared/records.ts'
import type { TableFilter, TableSort } from '#shared/tables/filterSort.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { readSharedRole, type SharedRole } from '../shared/role.ts'

export const columnTypes = [
  'text',
  'number',
  'select',
  'person',
  'date',
  'checkbox',
  'formula',
  'file',
] as const

interface CloudTableOption {
  id: string
  label: string
  color: string
}

export interface CloudTableColumn {
  id: string
  name: string
  /** "other" is what only newer apps know: it is shown and not edited. */
  type: (typeof columnTypes)[number] | 'other'
  ord: number | undefined
  config: { options: readonly CloudTableOption[]; expression: string }
}

export type CellValue = string | number | boolean | { name: string }

/** What only newer apps know of it stays in it as it came. */
export interface CloudCellStyle {
  /** One of `cellFillColors`. */
  bg?: string
  /** One of `cellTextColors`. */
  color?: string
  bold?: true
  align?: 'left' | 'center' | 'right'
  valign?: 'top' | 'middle' | 'bottom'
}

/** All by the id of their column. */
export interface CloudTableRow {
  id: string
  ord: number
  cells: ReadonlyMap<string, CellValue>
  /** What the relay has worked out for formulas. */
  computed: ReadonlyMap<string, CellValue>
  styles: ReadonlyMap<string, CloudCellStyle>
}

export interface CloudTable {
  title: string
  role: SharedRole
  columns: readonly CloudTableColumn[]
  rows: readonly CloudTableRow[]
  /** Of the first view. */
  filter: readonly TableFilter[]
  sort: readonly TableSort[]
  /** User names of those who can be chosen as persons. */
  participants: readonly string[]
}

/** The columns whose formulas give nothing because none of these bears the name any more. */
export const failingWithout = (name: string, columns: readonly CloudTableColumn[]) =>
  columns.some((column) => column.name === name)
    ? []
    : columns.filter(({ config }) =>
        [...config.expression.matchAll(/\{([^{}]*)\}/g)].some(([, named]) => named!.trim() === name.trim()),
      )

/** What somebody writes where others write, too. */
export type WrittenWords = (
  | { t: 'cell.set'; row: string; col: string; value: string | number | boolean | null }
  | { t: 'col.update'; col: string; name: string }
  | { t: 'table.rename'; title: string }
) & {
  /** What stood there before, or was written there from here; null for nothing. Only the phone knows it. */
  from?: readonly (CellValue | null)[] | undefined
}

export type CloudTableOp =
  | WrittenWords
  | { t: 'cell.style'; row: string; col: string; style: CloudCellStyle }
  | {
      t: 'col.add'
      name: string
      type: string
      config: { expression?: string; options?: readonly { label: string }[] }
    }
  | { t: 'col.del'; col: string }
  | { t: 'col.move'; col: string; ord: number }
  | { t: 'row.add' }

export const cellFillColors = [
  '#fde8e8',
  '#fdf3d8',
  '#e8f5e0',
  '#dff0fb',
  '#ece5fb',
  '#fbe3f1',
  '#f0f0f0',
  '#ffe0c2',
] as const

export const cellTextColors = [
  '#d03050',
  '#c77d0a',
  '#2f9e44',
  '#1971c2',
  '#7048e8',
  '#c2255c',
  '#495057',
  '#e8590c',
] as const

export function readCloudTable(reply: unknown): CloudTable | undefined {
  if (!isRecord(reply)) return
  const { columns, participants, role, rows, title, views } = reply
  const view = Array.isArray(views) && isRecord(views[0]) ? views[0] : {}
  return {
    title: givenName(title) ?? '',
    role: readSharedRole(role),
    columns: withOwnIds(readRows(columns, readColumn)),
    rows: withOwnIds(readRows(rows, readRow)).sort((a, b) => a.ord - b.ord),
    filter: readRows(view.filter, readFilter),
    sort: readRows(view.sort, readSort),
    participants: [...new Set(readRows(participants, filledText))],
  }
}

/** The first of those with one id. */
function withOwnIds<Row extends { id: string }>(rows: readonly Row[]): Row[] {
  const known = new Set<string>()
  return rows.filter(({ id }) => !known.has(id) && known.add(id))
}

function readColumn(value: unknown): CloudTableColumn | undefined {
  const id = isRecord(value) && idOf(value.id)
  if (!isRecord(value) || !id) return
  const config = isRecord(value.config) ? value.config : {}
  return {
    id,
    name: givenName(value.name) ?? '',
    type: columnTypes.find((type) => type === value.type) ?? 'other',
    ord: finiteNumber(value.ord),
    config: {
      options: withOwnIds(readRows(config.options, readOption)),
      expression: filledText(config.expression) ?? '',
    },
  }
}

function readOption(value: unknown): CloudTableOption | undefined {
  const id = isRecord(value) && idOf(value.id)
  if (!isRecord(value) || !id) return
  return { id, label: givenName(value.label) ?? id, color: filledText(value.color) ?? '' }
}

function readRow(value: unknown): CloudTableRow | undefined {
  const id = isRecord(value) && idOf(value.id)
  if (!isRecord(value) || !id) return
  return {
    id,
    ord: finiteNumber(value.ord) ?? 0,
    cells: readByColumn(value.cells, readCell),
    computed: readByColumn(value.computed, readCell),
    styles: readByColumn(value.styles, readCellStyle),
  }
}

const nothing: ReadonlyMap<string, never> = new Map<string, never>()

/** There are tens of thousands of them in a large table. */
function readByColumn<Value>(
  value: unknown,
  read: (value: unknown) => Value | undefined,
): ReadonlyMap<string, Value> {
  if (!isRecord(value)) return nothing
  const clean = new Map<string, Value>()
  for (const column in value) {
    const part = read(value[column])
    if (part !== undefined) clean.set(column, part)
  }
  return clean.size > 0 ? clean : nothing
}

function readCell(value: unknown): CellValue | undefined {
  if (typeof value === 'boolean') return value
  if (isRecord(value)) return { name: givenName(value.name) ?? '' }
  return filledText(value) ?? finiteNumber(value)
}

export function readCellStyle(value: unknown): CloudCellStyle | undefined {
  if (!isRecord(value)) return
  const { align, bg, bold, color, valign, ...later } = value
  return {
    ...later,
    ...(typeof bg === 'string' && { bg }),
    ...(typeof color === 'string' && { color }),
    ...(bold === true && { bold }),
    ...((align === 'left' || align === 'center' || align === 'right') && { align }),
    ...((valign === 'top' || valign === 'middle' || valign === 'bottom') && { valign }),
  }
}

function readFilter(value: unknown): TableFilter | undefined {
  if (!isRecord(value) || typeof value.col !== 'string' || typeof value.op !== 'string') return
  return { col: value.col, op: value.op, value: value.value }
}

function readSort(value: unknown): TableSort | undefined {
  if (!isRecord(value) || typeof value.col !== 'string') return
  return value.dir === 'asc' || value.dir === 'desc' ? { col: value.col, dir: value.dir } : undefined
}
