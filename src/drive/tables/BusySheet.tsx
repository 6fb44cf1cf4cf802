/*
 * Picks the one sheet that fits editing.busy and ties its buttons to the editing state or straight
 * to the item. Columns and cells are looked up in the current table on each drawing, so a sheet
 * whose column or row is gone draws nothing. Deleting a column asks first, and names the computed
 * columns that would lose their result.
 */
import { useTr } from '#i18n/locale.ts'
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { CellLookSheet } from './CellLookSheet.tsx'
import { ColumnSheet, NewColumnSheet } from './ColumnSheets.tsx'
import { readCellText } from './cellTexts.ts'
import { type CloudTable, type CloudTableColumn, failingWithout } from './cloudTable.ts'
import { OptionPicker } from './OptionPicker.tsx'
import { type Busy, findCell, inCell, type TableEditing, type TableItem } from './TableEditing.ts'

interface Props {
  table: CloudTable
  item: TableItem
  editing: TableEditing
  /** What went wrong last. */
  error: string
}

/** The sheet for what the user is busy with, if that has one. */
export function BusySheet({ editing, error, item, table }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  const remove = (column: CloudTableColumn) => {
    const others = table.columns.filter(({ id }) => id !== column.id)
    // The column itself is left out of the others, so it can't be listed as failing. Two such
    // columns A and B add a second line that ends in A、B; with none, nothing is added.
    const names = failingWithout(column.name, others).map(({ name }) => name)
    const alsoLost = names.length > 0 ? `\n${tr('由它计算的列也会没有结果:')}${names.join('、')}` : ''
    return confirm({
      title: `${tr('删除列')}「${column.name}」?`,
      message: tr('这一列的数据会一并清除,且无法单独恢复。') + alsoLost,
      confirmText: tr('删除'),
      danger: true,
      // The error is read only after operate has ended without success, so that it is the one the
      // item holds by then.
      act: async () =>
        (await item.operate({ t: 'col.del', col: column.id })) ? undefined : item.snapshot().error,
    })
  }
  const sheetFor = (busy: Busy, close: Close) => {
    if (busy.kind === 'newColumn')
      return <NewColumnSheet onAdd={item.operate} error={error} onClose={close} />
    if (busy.kind === 'column') {
      const column = table.columns.find(({ id }) => id === busy.col)
      if (!column) return null
      return (
        <ColumnSheet
          column={column}
          onRename={() => editing.begin({ kind: 'columnName', col: column.id })}
          onMove={(direction) => editing.moveColumn(column.id, direction)}
          onDelete={() => remove(column)}
          onClose={close}
        />
      )
    }
    // From here on, only what goes on in a cell can have a sheet.
    const cell = inCell(busy)?.cell
    const found = cell && findCell(table, cell)
    if (!found) return null
    const { column, row } = found
    if (busy.kind === 'style') {
      return (
        <CellLookSheet
          columnName={column.name}
          text={readCellText(row, column)}
          style={row.styles.get(column.id) ?? {}}
          onChange={(change) => editing.style(cell, change)}
          onClose={close}
        />
      )
    }
    // A text being written has no sheet: CellEditor lies over the cell for that.
    if (busy.kind !== 'option') return null
    return (
      <OptionPicker
        column={column}
        participants={table.participants}
        current={row.cells.get(column.id)}
        onChoose={editing.choose}
        onClose={close}
      />
    )
  }
  return <Opened over={editing.busy}>{sheetFor}</Opened>
}
