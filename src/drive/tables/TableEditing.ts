import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { Over } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import type { SharedItem, SharedView } from '../shared/SharedItem.ts'
import { tableCellText, writtenValue } from './cellTexts.ts'
import type {
  CloudCellStyle,
  CloudTable,
  CloudTableColumn,
  CloudTableOp,
  CloudTableRow,
} from './cloudTable.ts'
import { placePast } from './columnPlaces.ts'
import type { CellPlace } from './tableKind.ts'

/** What the user is busy with, one thing at a time. */
export type Busy =
  /** Writes into the cell, where `before` stood. */
  | { kind: 'text'; cell: CellPlace; before: string }
  | { kind: 'date' | 'option' | 'style'; cell: CellPlace }
  | { kind: 'column' | 'columnName'; col: string }
  | { kind: 'newColumn' | 'title' }

export type BusyWith<Kind extends Busy['kind']> = Extract<Busy, { kind: Kind }>

export const inCell = (busy: Busy | undefined) => (busy && 'cell' in busy ? busy : undefined)

interface View {
  /** What stands in the cell that is written in, once a letter was changed. */
  typed: string | undefined
  /** Rows that were added here. They stay in sight, whatever the table's view hides. */
  added: ReadonlySet<string>
}

export type TableItem = Pick<
  SharedItem<CloudTable, CloudTableOp, CellPlace>,
  'here' | 'operate' | 'snapshot' | 'write'
>

const editorOf = {
  text: 'text',
  number: 'text',
  date: 'date',
  select: 'option',
  person: 'option',
} as const satisfies Partial<Record<CloudTableColumn['type'], Busy['kind']>>

/** Whether the user may change the table, as far as the phone knows. */
export const mayWrite = ({ gone, item }: Pick<SharedView<CloudTable, CellPlace>, 'gone' | 'item'>) =>
  item !== undefined && item.role !== 'viewer' && !gone

/** What somebody does in an open table. */
export class TableEditing extends Store<View> {
  readonly busy = new Over<Busy>()
  /** What of the writing the cell holds already. */
  #held = ''

  constructor(
    private readonly item: TableItem,
    private readonly say: (text: string) => void = showToast,
  ) {
    super({ typed: undefined, added: new Set() })
    this.busy.subscribe(() => this.#busy || item.here(undefined))
  }

  /** A tap on a cell. */
  beginCellEdit = (cell: CellPlace) => {
    this.leave()
    const found = this.#find(cell)
    if (!found || !mayWrite(this.item.snapshot())) return
    const { column, row } = found
    if (column.type === 'checkbox') return this.#setCell(cell, row.cells.get(column.id) !== true)
    if (!(column.type in editorOf)) return
    this.item.here(cell)
    const kind = editorOf[column.type as keyof typeof editorOf]
    if (kind !== 'text') return this.busy.open({ kind, cell })
    const before = tableCellText(row, column)
    this.#held = before
    this.change({ typed: undefined })
    this.busy.open({ kind, cell, before })
  }

  begin = (busy: Exclude<Busy, { kind: 'text' }>) => {
    this.leave()
    this.busy.open(busy)
  }

  type = (typed: string) => this.change({ typed })

  /** Ends what the user is busy with. What was written into a cell stays. */
  leave = () => {
    this.keepText()
    this.drop()
  }

  /** The same, unless the column can't hold what is written: then it stays there to be mended. */
  finish = () => {
    if (this.keepText()) this.drop()
  }

  /** Ends it without keeping anything. */
  drop = this.busy.clear

  /** Takes over what is written, without an end to the writing. False when the column can't hold it, which is told. */
  keepText = (): boolean => {
    const busy = this.#busy
    const { typed } = this.snapshot()
    if (busy?.kind !== 'text' || typed === undefined || typed === this.#held) return true
    const { cell } = busy
    const column = this.#table?.columns.find(({ id }) => id === cell.col)
    const value = column ? writtenValue(column, typed) : typed
    if (value === undefined) {
      this.say(fillPlaceholders(tr('「{text}」不是数字，没有写进去'), { text: typed.trim().slice(0, 40) }))
      return false
    }
    this.#held = typed
    this.#setCell(cell, value)
    return true
  }

  /** What was chosen for the cell; nothing empties it. */
  choose = (value: string) => {
    const busy = this.#busy
    if (busy?.kind === 'date' || busy?.kind === 'option') this.#setCell(busy.cell, value)
    this.drop()
  }

  style = (cell: CellPlace, change: (style: CloudCellStyle) => CloudCellStyle) => {
    const before = this.#find(cell)?.row.styles.get(cell.col) ?? {}
    this.item.write({ t: 'cell.style', ...cell, style: change(before) })
  }

  rename = (name: string) => {
    const busy = this.#busy
    const table = this.#table
    const given = givenName(name.trim())
    this.drop()
    if (!given || !table) return
    if (busy?.kind === 'title' && given !== table.title) this.item.write({ t: 'table.rename', title: given })
    if (busy?.kind !== 'columnName') return
    const column = table.columns.find(({ id }) => id === busy.col)
    if (column && given !== column.name) this.item.write({ t: 'col.update', col: column.id, name: given })
  }

  moveColumn = (col: string, direction: -1 | 1) => {
    this.drop()
    const ord = placePast(this.#table?.columns ?? [], col, direction)
    if (ord !== undefined) this.item.write({ t: 'col.move', col, ord })
  }

  addRow = async () => {
    this.leave()
    const before = new Set(this.#table?.rows.map(({ id }) => id))
    if (!(await this.item.operate({ t: 'row.add' }))) return
    const come = this.#table?.rows.filter(({ id }) => !before.has(id)) ?? []
    this.change({ added: new Set([...this.snapshot().added, ...come.map(({ id }) => id)]) })
  }

  get #busy() {
    return this.busy.snapshot().now?.what
  }

  get #table() {
    return this.item.snapshot().item
  }

  #setCell({ col, row }: CellPlace, value: string | number | boolean | null) {
    this.item.write({ t: 'cell.set', row, col, value })
  }

  #find(cell: CellPlace) {
    return this.#table && findCell(this.#table, cell)
  }
}

/** The row and the column of a cell, unless somebody has deleted one of them. */
export function findCell(
  { columns, rows }: Pick<CloudTable, 'columns' | 'rows'>,
  cell: CellPlace,
): { column: CloudTableColumn; row: CloudTableRow } | undefined {
  const column = columns.find(({ id }) => id === cell.col)
  const row = rows.find(({ id }) => id === cell.row)
  return column && row && { column, row }
}
