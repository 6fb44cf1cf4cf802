/*
 * Tells the generic shared items what is particular to a table: how an operation shows at once,
 * which part it touches, and when it is done, overtaken or without a target. Operations are plain
 * values, and `apply` answers with a table rather than altering the one it gets. `writtenOver`
 * notes in `from` what a write replaces, `merge` carries that note through successive writes, and
 * `remaining` and `adrift` hold it against the table to decide whether a write still counts or its
 * words are handed back. `readOp` checks operations of unknown shape before they become typed
 * ones.
 */
import { finiteNumber, idOf, isRecord } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { sharedItems } from '../shared/sharedItems.ts'
import type { SharedKind } from '../shared/sharedKind.ts'
import { readCellText } from './cellTexts.ts'
import {
  type CellValue,
  type CloudTable,
  type CloudTableOp,
  type CloudTableRow,
  readCellStyle,
  readCloudTable,
  type WrittenWords,
} from './cloudTable.ts'
import { withMoved } from './columnPlaces.ts'

export interface CellPlace {
  row: string
  col: string
}

/**
 * Half a place is none: if either id is absent or empty, the result is undefined.
 */
function readPlace(value: unknown): CellPlace | undefined {
  const [row, col] = isRecord(value) ? [idOf(value.row), idOf(value.col)] : []
  return row && col ? { row, col } : undefined
}

/** A table, for `SharedItem`. What is written shows at once; columns and rows come and go with the relay's word. */
export const tableKind: SharedKind<CloudTable, CloudTableOp, CellPlace> = {
  path: '/app/tables',
  readItem: readCloudTable,
  texts: { unknown: '表不存在', missing: '表不存在或已被删除/取消分享', deleted: '表已被创建者删除' },
  hear: (ctl, listener) =>
    ctl.onTables(({ cell, event, table, username }) =>
      listener({ id: table, event, username, place: readPlace(cell) }),
    ),
  presence: {
    body: (cell) => ({ cell }),
    // JSON keeps the two ids apart, where plain joining could make one slot of two cells: 'a-b'
    // with 'c' and 'a' with 'b-c' would both read 'a-b-c'.
    slotOf: ({ place }) => JSON.stringify([place.row, place.col]),
    lastsMs: 6000,
    lookMs: 2000,
  },
  apply,
  merge,
  // Undefined means that nothing is left to do. Additions name no row or column and never count as
  // done here, so they come back unchanged.
  remaining: (op, item) =>
    isMissing(op, item) || isDone(op, item) || (hasWords(op) && isOverwritten(op, item)) ? undefined : op,
  // Only a cell's words are handed back when their place is gone; a new name for a deleted column
  // yields ''. If '24 箱' was to replace an empty cell that now holds '30 箱', the result is '24 箱'.
  adrift: (op, item) =>
    hasWords(op) && (isOverwritten(op, item) || (op.t === 'cell.set' && isMissing(op, item)))
      ? wordsOf(op, item)
      : '',
  // `from` serves only the comparisons made here. Set to undefined, it drops out when the
  // operation is turned into JSON.
  sent: (op) => (hasWords(op) ? { ...op, from: undefined } : op),
  traces,
  readOp,
}

/** The tables of whoever is signed in. */
export const cloudTables = sharedItems(tableKind)

function apply(table: CloudTable, op: CloudTableOp): CloudTable {
  switch (op.t) {
    case 'cell.set':
      // Only `cells` changes; `computed` stays as it was read, so formulas aren't worked out anew
      // here.
      return withRow(table, op.row, (row) => ({
        ...row,
        cells: withEntry(row.cells, op.col, shownValue(op.value)),
      }))
    case 'cell.style':
      return withRow(table, op.row, (row) => ({ ...row, styles: withEntry(row.styles, op.col, op.style) }))
    case 'col.update':
      return {
        ...table,
        columns: table.columns.map((column) =>
          column.id === op.col ? { ...column, name: op.name } : column,
        ),
      }
    case 'col.move':
      return { ...table, columns: withMoved(table.columns, op.col, op.ord) }
    case 'table.rename':
      return { ...table, title: op.title }
    default:
      return table
  }
}

const withRow = (
  table: CloudTable,
  id: string,
  change: (row: CloudTableRow) => CloudTableRow,
): CloudTable => ({
  ...table,
  rows: table.rows.map((row) => (row.id === id ? change(row) : row)),
})

/**
 * The map is copied because the earlier table still holds it. An undefined value removes the key
 * instead of being stored, since `traces` knows an empty row by the size of its map.
 */
function withEntry<Value>(map: ReadonlyMap<string, Value>, key: string, value: Value | undefined) {
  const next = new Map(map)
  if (value === undefined) next.delete(key)
  else next.set(key, value)
  return next
}

/** An emptied cell holds nothing. */
const shownValue = (value: string | number | boolean | null): CellValue | undefined =>
  value === null || value === '' ? undefined : value

/**
 * The kind of operation is in the key, so the value and the style of one cell are separate parts.
 * Additions and deletions have no part and are never merged.
 */
const partOf = (op: CloudTableOp) => {
  switch (op.t) {
    case 'cell.set':
    case 'cell.style':
      return JSON.stringify([op.t, op.row, op.col])
    case 'col.move':
    case 'col.update':
      return JSON.stringify([op.t, op.col])
    case 'table.rename':
      return op.t
    default:
      return
  }
}

/** Of two changes to the same part only the newer counts; it takes the place of whatever the older did. */
function merge(older: CloudTableOp, newer: CloudTableOp) {
  const part = partOf(newer)
  if (part === undefined || part !== partOf(older)) return
  if (!hasWords(newer) || !hasWords(older)) return newer
  // The older value joins the list because it may or may not have reached the relay, and finding
  // it there is no sign of another writer. '20 箱' written over an empty cell, then '24 箱' over
  // that, gives [null, '20 箱']. If either note is absent, the result has none.
  const from = older.from && newer.from && [...new Set([...older.from, writtenIn(older), ...newer.from])]
  return { ...newer, from }
}

const hasWords = (op: CloudTableOp): op is WrittenWords =>
  op.t === 'cell.set' || op.t === 'col.update' || op.t === 'table.rename'

/**
 * Undefined, null and '' all mean empty and become one value, so that `includes` finds them equal
 * and JSON can hold them. 0 and false stay as they are.
 */
const orNull = (value: CellValue | null | undefined) => (value === undefined || value === '' ? null : value)

const writtenIn = (op: WrittenWords) =>
  orNull(op.t === 'cell.set' ? op.value : op.t === 'col.update' ? op.name : op.title)

/**
 * A missing row or column gives null just as an empty cell does, which is why `isOverwritten` asks
 * `isMissing` first.
 */
function heldBy({ columns, rows, title }: CloudTable, op: WrittenWords) {
  if (op.t === 'table.rename') return orNull(title)
  if (op.t === 'col.update') return orNull(columns.find(({ id }) => id === op.col)?.name)
  return orNull(rows.find(({ id }) => id === op.row)?.cells.get(op.col))
}

/** A change that knows what it takes the place of. */
export const writtenOver = (table: CloudTable | undefined, op: WrittenWords): WrittenWords =>
  table ? { ...op, from: [heldBy(table, op)] } : op

/** Whether somebody else has written there since. A tick is never in doubt, for there are only two. */
const isOverwritten = (op: WrittenWords, table: CloudTable) =>
  op.from !== undefined &&
  typeof writtenIn(op) !== 'boolean' &&
  !isMissing(op, table) &&
  !isDone(op, table) &&
  !op.from.includes(heldBy(table, op))

function wordsOf(op: WrittenWords, { columns }: CloudTable) {
  const value = writtenIn(op)
  if (value === null || typeof value === 'boolean') return ''
  const column = op.t === 'cell.set' && columns.find(({ id }) => id === op.col)
  if (!column) return String(value)
  // The value goes into a made-up row, under both `cells` and `computed`, so that it reads as its
  // column would show it.
  const cells = new Map([[column.id, value]])
  return readCellText({ id: '', ord: 0, cells, computed: cells, styles: new Map() }, column)
}

const isMissing = (op: CloudTableOp, { columns, rows }: CloudTable) =>
  ('row' in op && !rows.some(({ id }) => id === op.row)) ||
  ('col' in op && !columns.some(({ id }) => id === op.col))

function isDone(op: CloudTableOp, table: CloudTable) {
  switch (op.t) {
    case 'cell.set':
      // The written value passes through `shownValue` first: emptying a cell that has no entry
      // compares undefined with undefined and is done.
      return table.rows.find(({ id }) => id === op.row)?.cells.get(op.col) === shownValue(op.value)
    case 'cell.style':
      // A cell without a style counts as having an empty one, so clearing it again is done too.
      return sameJson(table.rows.find(({ id }) => id === op.row)?.styles.get(op.col) ?? {}, op.style)
    case 'col.move':
      return table.columns.find(({ id }) => id === op.col)?.ord === op.ord
    case 'col.update':
      return table.columns.find(({ id }) => id === op.col)?.name === op.name
    case 'table.rename':
      return table.title === op.title
    default:
      return false
  }
}

/**
 * Gives the ids in which an addition or deletion shows. Columns and rows that were there before
 * can match as well, so one list alone doesn't prove that an addition arrived.
 */
function traces(op: CloudTableOp, { columns, rows }: CloudTable) {
  switch (op.t) {
    case 'col.add':
      return columns.filter(({ name, type }) => name === op.name && type === op.type).map(({ id }) => id)
    case 'col.del':
      return columns.some(({ id }) => id === op.col) ? [] : [op.col]
    // One in which a colleague writes isn't the empty one that was asked for.
    case 'row.add':
      return rows.filter(({ cells }) => cells.size === 0).map(({ id }) => id)
    default:
      return []
  }
}

/** Only what was written is kept on the phone. */
function readOp(value: unknown): CloudTableOp | undefined {
  // The checks narrow step by step: a title needs no column, the next two kinds need one, the last
  // two also a row. Whatever fits none of them, additions and deletions included, ends as
  // undefined.
  if (!isRecord(value)) return
  const { col, name, ord, row, style, t, title } = value
  // Without a list, `from` stays undefined, and `isOverwritten` then never holds the write back.
  const from = Array.isArray(value.from) ? value.from.filter(isWrittenValue) : undefined
  if (t === 'table.rename' && givenName(title)) return { t, title: givenName(title)!, from }
  if (typeof col !== 'string') return
  if (t === 'col.move' && finiteNumber(ord) !== undefined) return { t, col, ord: finiteNumber(ord)! }
  if (t === 'col.update' && givenName(name)) return { t, col, name: givenName(name)!, from }
  if (typeof row !== 'string') return
  const clean = readCellStyle(style)
  if (t === 'cell.style' && clean) return { t, row, col, style: clean }
  if (t === 'cell.set' && isWrittenValue(value.value)) return { t, row, col, value: value.value, from }
}

const isWrittenValue = (value: unknown): value is string | number | boolean | null =>
  value === null || typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
