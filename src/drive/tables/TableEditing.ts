import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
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
  /** Writes into the cell. `text` is there once a letter was changed, and `before` what stood there then. */
  | { kind: 'text'; cell: CellPlace; before: string; text?: string }
  | { kind: 'date' | 'option' | 'style'; cell: CellPlace }
  | { kind: 'column' | 'columnName'; col: string }
  | { kind: 'newColumn' | 'title' }

export type BusyWith<Kind extends Busy['kind']> = Extract<Busy, { kind: Kind }>

interface View {
  busy: Busy | undefined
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
  constructor(
    private readonly item: TableItem,
    private readonly say: (text: string) => void = showToast,
  ) {
    super({ busy: undefined, added: new Set() })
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
    this.change({
      busy: kind === 'text' ? { kind, cell, before: tableCellText(row, column) } : { kind, cell },
    })
  }

  begin = (busy: Exclude<Busy, { kind: 'text' }>) => {
    this.leave()
    this.change({ busy })
  }

  type = (text: string) => {
    const { busy } = this.snapshot()
    if (busy?.kind === 'text') this.change({ busy: { ...busy, text } })
  }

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
  drop = () => {
    if (!this.snapshot().busy) return
    this.item.here(undefined)
    this.change({ busy: undefined })
  }

  /** Takes over what is written, without an end to the writing. False when the column can't hold it, which is told. */
  keepText = (): boolean => {
    const { busy } = this.snapshot()
    if (busy?.kind !== 'text' || busy.text === undefined || busy.text === busy.before) return true
    const { cell, text } = busy
    this.change({ busy: { ...busy, before: text } })
    const column = this.#table?.columns.find(({ id }) => id === cell.col)
    const value = column ? writtenValue(column, text) : text
    if (value !== undefined) this.#setCell(cell, value)
    else this.say(fillPlaceholders(tr('「{text}」不是数字，没有写进去'), { text: text.trim().slice(0, 40) }))
    return value !== undefined
  }

  /** What was chosen for the cell; nothing empties it. */
  choose = (value: string) => {
    const { busy } = this.snapshot()
    if (busy?.kind === 'date' || busy?.kind === 'option') this.#setCell(busy.cell, value)
    this.drop()
  }

  style = (cell: CellPlace, change: (style: CloudCellStyle) => CloudCellStyle) => {
    const before = this.#find(cell)?.row.styles.get(cell.col) ?? {}
    this.item.write({ t: 'cell.style', ...cell, style: change(before) })
  }

  rename = (name: string) => {
    const { busy } = this.snapshot()
    const table = this.#table
    const trimmed = name.trim()
    this.drop()
    if (!trimmed || !table) return
    if (busy?.kind === 'title' && trimmed !== table.title)
      this.item.write({ t: 'table.rename', title: trimmed })
    if (busy?.kind !== 'columnName') return
    const column = table.columns.find(({ id }) => id === busy.col)
    if (column && trimmed !== column.name) this.item.write({ t: 'col.update', col: column.id, name: trimmed })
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
