import { useTr } from '#i18n/locale.ts'
import { confirmDialog } from '#ui/layers/confirmDialog.tsx'
import { useStore } from '#ui/useStore.ts'
import { CellLookSheet } from './CellLookSheet.tsx'
import { ColumnSheet, NewColumnSheet } from './ColumnSheets.tsx'
import { readCellText } from './cellTexts.ts'
import type { CloudTable } from './cloudTable.ts'
import { OptionPicker } from './OptionPicker.tsx'
import { findCell, type TableEditing, type TableItem } from './TableEditing.ts'

interface Props {
  table: CloudTable
  item: TableItem
  editing: TableEditing
  /** What went wrong last. */
  error: string
  /** Aborted when the table is left. */
  until: AbortSignal
}

/** The sheet for what the user is busy with, if that has one. */
export function BusySheet({ editing, error, item, table, until }: Props) {
  const tr = useTr()
  const { busy } = useStore(editing)
  const close = editing.drop
  if (busy?.kind === 'newColumn') {
    const add = (column: Parameters<typeof item.operate>[0]) => item.operate(column)
    return <NewColumnSheet onAdd={add} error={error} onClose={close} />
  }
  if (busy?.kind === 'column') {
    const column = table.columns.find(({ id }) => id === busy.col)
    if (!column) return null
    const remove = () =>
      confirmDialog({
        title: `${tr('删除列')}「${column.name}」?`,
        message: tr('这一列的数据会一并清除,且无法单独恢复。'),
        confirmText: tr('删除'),
        danger: true,
        until,
        act: async () =>
          (await item.operate({ t: 'col.del', col: column.id })) ? undefined : item.snapshot().error,
      })
    return (
      <ColumnSheet
        column={column}
        onRename={() => editing.begin({ kind: 'columnName', col: column.id })}
        onMove={(direction) => editing.moveColumn(column.id, direction)}
        onDelete={remove}
        onClose={close}
      />
    )
  }
  const found = busy && 'cell' in busy ? findCell(table, busy.cell) : undefined
  if (!found || !busy || !('cell' in busy)) return null
  const { column, row } = found
  if (busy.kind === 'style') {
    return (
      <CellLookSheet
        columnName={column.name}
        text={readCellText(row, column)}
        style={row.styles.get(column.id) ?? {}}
        onChange={(change) => editing.style(busy.cell, change)}
        onClose={close}
      />
    )
  }
  if (busy.kind !== 'option') return null
  return (
    <OptionPicker
      key={JSON.stringify(busy.cell)}
      column={column}
      participants={table.participants}
      current={row.cells.get(column.id)}
      onChoose={editing.choose}
      onClose={close}
    />
  )
}
