/*
 * Reads the changes that a client may make to a table and carries them out. The reader is picked
 * by the operation's t and checks the shape, including whether a new column's config suits its
 * type. Carrying out works on the table in place and checks what only the table can tell: whether
 * row and column exist and whether the column takes the value. Each case does its checks before
 * its first change, so a refused operation leaves the table as it was.
 */
import { Decline, type Visit } from '../../core/endpoint.ts'
import {
  anyText,
  anything,
  listOf,
  number,
  object,
  oneOf,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
  trimmed,
} from '../../core/shape.ts'
import { renamedIn } from './formula.ts'
import { type Column, newColumn, newRow, nextOrd, type Table } from './tables.ts'

const fills = [
  '#fde8e8',
  '#fdf3d8',
  '#e8f5e0',
  '#dff0fb',
  '#ece5fb',
  '#fbe3f1',
  '#f0f0f0',
  '#ffe0c2',
] as const
const inks = ['#d03050', '#c77d0a', '#2f9e44', '#1971c2', '#7048e8', '#c2255c', '#495057', '#e8590c'] as const

const style = object({
  bg: optional(oneOf(...fills)),
  color: optional(oneOf(...inks)),
  bold: optional(oneOf(true)),
  align: optional(oneOf('left', 'center', 'right')),
  valign: optional(oneOf('top', 'middle', 'bottom')),
})

const op = <Name extends string, Fields extends Parameters<typeof object>[0]>(t: Name, fields: Fields) =>
  object({ t: oneOf(t), ...fields })

const readers = {
  'cell.set': op('cell.set', { row: text, col: text, value: anything }),
  'cell.style': op('cell.style', { row: text, col: text, style }),
  'col.add': op('col.add', {
    name: trimmed,
    type: oneOf('text', 'number', 'date', 'checkbox', 'select', 'person', 'formula'),
    config: object({
      options: optional(listOf(object({ label: trimmed }))),
      expression: optional(anyText),
    }),
  }),
  'col.update': op('col.update', { col: text, name: trimmed }),
  'col.del': op('col.del', { col: text }),
  'col.move': op('col.move', { col: text, ord: number }),
  'row.add': op('row.add', {}),
  'table.rename': op('table.rename', { title: trimmed }),
}

/**
 * The union is derived from the readers, so a new reader extends it, and the switch in
 * carryOutTableOp then needs a case of its own.
 */
type TableOp = {
  [Name in keyof typeof readers]: ReturnType<(typeof readers)[Name]>
}[keyof typeof readers]

export const tableOp: Reader<TableOp> = (value, name) => {
  const { t } = record(value, name)
  // Own keys only, so that an inherited name such as "toString" doesn't pass for an operation.
  if (typeof t !== 'string' || !Object.hasOwn(readers, t)) throw new ShapeError(`${name}.t is unknown`)
  const given = readers[t as keyof typeof readers](value, name) as TableOp
  if (given.t === 'col.add') checkConfig(given, name)
  return given
}

function checkConfig({ config, type }: TableOp & { t: 'col.add' }, name: string) {
  const wanted = type === 'select' ? 'options' : type === 'formula' ? 'expression' : ''
  // The joined keys must match exactly: a config with both keys gives "options,expression", which
  // suits no type. An optional key that was left out must therefore be absent, not undefined.
  if (Object.keys(config).join() !== wanted)
    throw new ShapeError(`${name}.config of a ${type} column must hold ${wanted || 'nothing'}`)
}

/** Whether a column takes a value, by its type. */
const takes: Record<Column['type'], (value: unknown, column: Column) => boolean> = {
  text: (value) => typeof value === 'string',
  // Null empties the cell. A numeric text such as '21' is refused, because Number.isFinite doesn't
  // convert.
  number: (value) => value === null || Number.isFinite(value),
  // The empty text clears the date. Only the layout of the digits is looked at.
  date: (value) => typeof value === 'string' && /^(\d{4,}-\d\d-\d\d)?$/.test(value),
  checkbox: (value) => typeof value === 'boolean',
  // The cell holds the id of an option, not its label, and the empty text stands for no choice.
  select: (value, { config }) => value === '' || Boolean(config.options?.some(({ id }) => id === value)),
  person: (value) => typeof value === 'string',
  // No value is taken, since tableContent works out the result each time.
  formula: () => false,
  file: () => false,
}

export function carryOutTableOp(table: Table, op: TableOp, say: Visit['say']) {
  const columnOf = (id: string) => {
    const column = table.columns.find((one) => one.id === id)
    if (!column) throw new Decline(404, say('列不存在', 'No such column'))
    return column
  }
  const rowOf = (id: string) => {
    const row = table.rows.find((one) => one.id === id)
    if (!row) throw new Decline(404, say('行不存在', 'No such row'))
    return row
  }
  switch (op.t) {
    case 'cell.set': {
      const [row, column] = [rowOf(op.row), columnOf(op.col)]
      if (!takes[column.type](op.value, column))
        throw new ShapeError(`a ${column.type} column doesn't take ${JSON.stringify(op.value)}`)
      row.cells[column.id] = op.value
      return
    }
    // The new style replaces the old one whole: sending only bold drops a background set earlier.
    case 'cell.style':
      rowOf(op.row).styles[columnOf(op.col).id] = op.style
      return
    case 'col.add':
      table.columns.push(newColumn(op.name, op.type, nextOrd(table.columns), op.config))
      return
    case 'col.update': {
      const column = columnOf(op.col)
      // Formulas refer to columns by name, so they are rewritten while the old name is still at
      // hand. Renaming 单价 to 价格 turns "{单价} * {数量}" into "{价格} * {数量}".
      for (const { config } of table.columns)
        if (config.expression) config.expression = renamedIn(config.expression, column.name, op.name)
      column.name = op.name
      return
    }
    case 'col.del': {
      const { id } = columnOf(op.col)
      table.columns = table.columns.filter((column) => column.id !== id)
      // Cells and styles are keyed by column id and have to go with the column. Formulas that name
      // it stay, and come to nothing from then on.
      for (const { cells, styles } of table.rows) {
        delete cells[id]
        delete styles[id]
      }
      return
    }
    case 'col.move':
      // The array keeps its order; tableContent sorts by ord when the table is sent.
      columnOf(op.col).ord = op.ord
      return
    case 'row.add':
      table.rows.push(newRow(nextOrd(table.rows)))
      return
    case 'table.rename':
      table.title = op.title
  }
}
