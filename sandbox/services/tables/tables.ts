/*
 * Defines tables, builds them and prepares them for sending. Cells and styles are keyed by column
 * id, so renaming or moving a column leaves the rows alone, while formulas refer to columns by
 * name. The builders give each column and row a fresh id and a place in ord. Formula results are
 * worked out anew for each reading and aren't stored in the table.
 */
import { randomUUID } from 'node:crypto'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { type CloudItem, CloudItems } from './CloudItems.ts'
import { evaluate } from './formula.ts'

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

export interface Column {
  id: string
  name: string
  type: (typeof columnTypes)[number]
  ord: number
  config: { options?: { id: string; label: string; color: string }[]; expression?: string }
}

export interface Row {
  id: string
  ord: number
  cells: Record<string, unknown>
  styles: Record<string, object>
}

export interface Table extends CloudItem {
  columns: Column[]
  rows: Row[]
  views: {
    filter: { col: string; op: string; value: unknown }[]
    sort: { col: string; dir: 'asc' | 'desc' }[]
  }[]
}

export const tablesOf = stateOf(
  (world: World) =>
    new CloudItems<Table>(world, {
      frame: { t: 'tables', id: 'table' },
      row: ({ rows }) => ({ rows: rows.length }),
    }),
)

const optionColors = ['#2f9e44', '#1971c2', '#868e96', '#e8590c', '#7048e8', '#c2255c', '#c77d0a']

/**
 * Config gets a key only when its value was given, so a plain text column has an empty one. Option
 * colors go by position and start over after seven: the eighth option has the color of the first.
 */
export const newColumn = (
  name: string,
  type: Column['type'],
  ord: number,
  {
    options,
    expression,
  }: { options?: { label: string }[] | undefined; expression?: string | undefined } = {},
): Column => ({
  id: randomUUID(),
  name,
  type,
  ord,
  config: {
    ...(options && {
      options: options.map(({ label }, at) => ({
        id: randomUUID(),
        label,
        color: optionColors[at % optionColors.length]!,
      })),
    }),
    ...(expression !== undefined && { expression }),
  },
})

/**
 * The cells object is kept, not copied, so two rows must not be given the same one.
 */
export const newRow = (ord: number, cells: Record<string, unknown> = {}): Row => ({
  id: randomUUID(),
  ord,
  cells,
  styles: {},
})

/**
 * Counts on from the highest ord and not from the length, because a move can set any number: 1, 2
 * and 7.5 give 8.5. An empty list gives 1.
 */
export const nextOrd = (rows: readonly { ord: number }[]) =>
  rows.reduce((highest, { ord }) => Math.max(highest, ord), 0) + 1

/** A table of texts, the first row of which names the columns. */
export function gridTable([head = [], ...lines]: readonly string[][]): Pick<
  Table,
  'columns' | 'rows' | 'views'
> {
  const columns = head.map((name, at) => newColumn(name, 'text', at + 1))
  // The columns lead the way: under two columns, a line with one text gets '' for the second, and
  // a third text would be dropped.
  const rows = lines.map((line, at) =>
    newRow(at + 1, Object.fromEntries(columns.map(({ id }, place) => [id, line[place] ?? '']))),
  )
  return { columns, rows, views: [] }
}

/**
 * A function, so that each table gets its own ids and row objects: two columns and three blank
 * rows.
 */
export const emptyTable = () => gridTable([['名称', '备注'], [], [], []])

/** The table as phones get it, with what its formulas come to. */
export function tableContent({ columns, rows, views }: Table, participants: readonly string[]) {
  // A sorted copy, which leaves the stored order as it is.
  const inOrder = columns.toSorted((a, b) => a.ord - b.ord)
  const formulas = columns.filter(({ type }) => type === 'formula')
  return {
    columns: inOrder,
    views,
    participants,
    rows: rows.map((row) => {
      // If two columns share a name, the first one stored counts. An unknown name gives NaN, which
      // spoils the whole formula, whereas a blank cell gives nothing and counts as 0.
      const cellOf = (name: string) => {
        const column = columns.find((one) => one.name === name)
        return column ? row.cells[column.id] : Number.NaN
      }
      const computed = formulas.flatMap(({ id, config }) => {
        // A formula without a finite result adds no key, while a result of 0 is kept.
        const value = evaluate(config.expression ?? '', cellOf)
        return value === undefined ? [] : [[id, value]]
      })
      return { ...row, computed: Object.fromEntries(computed) }
    }),
  }
}
