import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { Over } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import type { SharedItem, SharedView } from '../shared/SharedItem.ts'
import { tableCellText, whyNoNumber, writtenValue } from './cellTexts.ts'
import {
  type CloudCellStyle,
  type CloudTable,
  type CloudTableColumn,
  type CloudTableOp,
  type CloudTableRow,
  failingWithout,
  type WrittenWords,
} from './cloudTable.ts'
import { placePast } from './columnPlaces.ts'
import { type CellPlace, tableKind, writtenOver } from './tableKind.ts'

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
  /** What stands in the cell or the name that is written in, once a letter was changed. */
  typed: string | undefined
  /** A new row is on its way. */
  isAdding: boolean
  /** Rows that were added here. They stay in sight, whatever the table's view hides. */
  added: ReadonlySet<string>
}

export type TableItem = Pick<
  SharedItem<CloudTable, CloudTableOp, CellPlace>,
  'here' | 'operate' | 'reload' | 'send' | 'snapshot' | 'write'
>

const editorOf = {
  text: 'text',
  number: 'text',
  date: 'date',
  select: 'option',
  person: 'option',
} as const satisfies Partial<Record<CloudTableColumn['type'], Busy['kind']>>

/** There may be some lines to read. */
const refusalMs = 5000

/** Whether the user may change the table, as far as the phone knows. */
export const mayWrite = ({ gone, item }: Pick<SharedView<CloudTable, CellPlace>, 'gone' | 'item'>) =>
  item !== undefined && item.role !== 'viewer' && !gone

/** What somebody does in an open table. */
export class TableEditing extends Store<View> {
  readonly busy = new Over<Busy>()
  /** What of the writing is there already. */
  #held = ''
  /** The table as it was when the writing began, with what was written since. */
  #seen: CloudTable | undefined
  /** Those that were there when a row was first asked for that hasn't come yet. */
  #rowsBefore: ReadonlySet<string> | undefined

  constructor(
    private readonly item: TableItem,
    private readonly say: (text: string, shownForMs: number) => void = showToast,
  ) {
    super({ typed: undefined, isAdding: false, added: new Set() })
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
    const before = tableCellText(row, column)
    this.#open(kind === 'text' ? { kind, cell, before } : { kind, cell })
  }

  writtenIn = () => (this.#busy?.kind === 'text' ? this.#busy.cell : undefined)

  /** Whoever writes goes on in another cell, if that takes letters. */
  goOnIn = (cell: CellPlace) => {
    const type = this.#find(cell)?.column.type
    if (type === 'text' || type === 'number') this.beginCellEdit(cell)
  }

  begin = (busy: Exclude<Busy, { kind: 'text' }>) => {
    this.leave()
    this.#open(busy)
  }

  #open(busy: Busy) {
    this.change({ typed: undefined })
    this.busy.open(busy)
  }

  type = (typed: string) => {
    // Until the first letter is changed, people see what others write there.
    if (this.snapshot().typed === undefined) {
      this.#held = this.#shownText()
      this.#seen = this.#table
    }
    this.change({ typed })
  }

  /** Ends what the user is busy with. What was written stays. */
  leave = () => {
    this.keepText()
    // A date that is half typed reads as none.
    if (this.snapshot().typed) this.#keepInBar()
    this.drop()
  }

  /** Ends the writing in the bar, as it is. */
  done = () => {
    this.#keepInBar()
    this.drop()
  }

  /** Ends the writing, unless the column can't hold what is written: then it stays there to be mended. */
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
      this.say(fillPlaceholders(tr(whyNoNumber(typed)), { text: typed.trim().slice(0, 40) }), refusalMs)
      return false
    }
    this.#held = typed
    this.#writeTyped({ t: 'cell.set', ...cell, value })
    return true
  }

  /** What was chosen for the cell; nothing empties it. */
  choose = (value: string) => {
    const busy = this.#busy
    if (busy?.kind === 'option') this.#setCell(busy.cell, value)
    this.drop()
  }

  style = (cell: CellPlace, change: (style: CloudCellStyle) => CloudCellStyle) => {
    const before = this.#find(cell)?.row.styles.get(cell.col) ?? {}
    this.item.write({ t: 'cell.style', ...cell, style: change(before) })
  }

  /** Takes over a date, or the name of the table or of a column. */
  #keepInBar() {
    const busy = this.#busy
    const { typed } = this.snapshot()
    if (typed === undefined || typed === this.#held) return
    if (busy?.kind === 'date') return this.#writeTyped({ t: 'cell.set', ...busy.cell, value: typed })
    const name = givenName(typed.trim())
    if (!name) return
    if (busy?.kind === 'title') this.#writeTyped({ t: 'table.rename', title: name })
    if (busy?.kind === 'columnName') void this.#rename(busy.col, name)
  }

  async #rename(col: string, name: string) {
    const before = this.#seen?.columns.find(({ id }) => id === col)?.name ?? ''
    const failing = () => failingWithout(before, this.#table?.columns ?? [])
    this.#writeTyped({ t: 'col.update', col, name })
    if (failing().length === 0) return
    // Only the relay knows whether the new name goes along into the formulas.
    await this.item.send()
    await this.item.reload()
    if (this.item.snapshot().error || failing().length === 0) return
    const names = failing().map((column) => column.name)
    const text = tr('{names} 的公式里还是原来的列名「{name}」，算不出结果。改回原名就能恢复')
    this.say(fillPlaceholders(text, { names: names.join('、'), name: before }), refusalMs)
  }

  moveColumn = (col: string, direction: -1 | 1) => {
    this.drop()
    const ord = placePast(this.#table?.columns ?? [], col, direction)
    if (ord !== undefined) this.item.write({ t: 'col.move', col, ord })
  }

  addRow = async () => {
    if (this.snapshot().isAdding) return
    this.leave()
    this.change({ isAdding: true })
    this.#rowsBefore ??= new Set(this.#table?.rows.map(({ id }) => id))
    const before = this.#rowsBefore
    const isThere = await this.item.operate({ t: 'row.add' })
    this.change({ isAdding: false })
    if (!isThere) return
    this.#rowsBefore = undefined
    const come = this.#table?.rows.filter(({ id }) => !before.has(id)) ?? []
    this.change({ added: new Set([...this.snapshot().added, ...come.map(({ id }) => id)]) })
  }

  /** Tries once more what has failed last. */
  retry = () => (this.item.snapshot().undone?.t === 'row.add' ? this.addRow() : this.item.reload())

  get #busy() {
    return this.busy.snapshot().now?.what
  }

  get #table() {
    return this.item.snapshot().item
  }

  #setCell(cell: CellPlace, value: string | boolean) {
    this.item.write(writtenOver(this.#table, { t: 'cell.set', ...cell, value }))
  }

  /** What somebody else has written there since the first letter isn't replaced. */
  #writeTyped(op: WrittenWords) {
    this.item.write(writtenOver(this.#seen, op))
    this.#seen = this.#seen && tableKind.apply(this.#seen, op)
  }

  /** What stands where the user is about to write. */
  #shownText() {
    const busy = this.#busy
    if (busy?.kind === 'title') return this.#table?.title ?? ''
    if (busy?.kind === 'columnName') return this.#table?.columns.find(({ id }) => id === busy.col)?.name ?? ''
    const found = busy && 'cell' in busy && this.#find(busy.cell)
    if (found) return tableCellText(found.row, found.column)
    return busy?.kind === 'text' ? busy.before : ''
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
