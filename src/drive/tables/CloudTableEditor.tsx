import '#ui/theme/cellColors.css'
import { type ReactNode, useEffect, useState, useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { network } from '#platform/network.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useBackHandlerBelowPages } from '#ui/layers/back.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { ItemTrouble } from '../shared/ItemTrouble.tsx'
import { roleNames } from '../shared/role.ts'
import type { SharedView } from '../shared/SharedItem.ts'
import type { SharedCtl } from '../shared/sharedKind.ts'
import { BusySheet } from './BusySheet.tsx'
import styles from './CloudTableEditor.module.css'
import { tableCellText } from './cellTexts.ts'
import type { CloudTable } from './cloudTable.ts'
import { EditBar } from './EditBar.tsx'
import { shownRows } from './shownRows.ts'
import { findCell, inCell, mayWrite, TableEditing } from './TableEditing.ts'
import { TableGrid } from './TableGrid.tsx'
import { type CellPlace, cloudTables } from './tableKind.ts'

interface Props {
  ctl: SharedCtl
  id: string
  /** Tells it from others of the same title. */
  note?: ReactNode
  onBack: () => void
}

/** A table that several people write at once. */
export const CloudTableEditor = (props: Props) => <OpenTable key={props.id} {...props} />

function OpenTable({ ctl, id, note, onBack }: Props) {
  const tr = useTr()
  const [item] = useState(() => cloudTables(ctl)(id))
  const [editing] = useState(() => new TableEditing(item))
  const confirm = useConfirm()
  const view = useStore(item)
  const isBusy = useStore(editing.busy, ({ now }) => now !== undefined)
  const table = view.item
  const cell = useStore(editing.busy, ({ now }) => inCell(now?.what)?.cell)
  const isPlaceGone = table !== undefined && cell !== undefined && !findCell(table, cell)
  // What was written there is kept, and told.
  useEffect(() => {
    if (isPlaceGone) editing.leave()
  }, [editing, isPlaceGone])

  useEffect(() => {
    const stop = onAppActiveChange((active) => active || editing.keepText())
    return () => {
      stop()
      editing.leave()
    }
  }, [editing])
  useBackHandlerBelowPages(isBusy, () => {
    editing.leave()
    return true
  })

  const title = table?.title || tr('云表格')
  const remove = async () => {
    const isGone = await confirm({
      title: `${tr('删除表格')}「${title}」?`,
      message: (
        <>
          {note}
          {note && <br />}
          {tr('表和其中的数据会被删除;7 天内可联系管理员恢复。')}
        </>
      ),
      confirmText: tr('删除'),
      danger: true,
      act: async () => ((await item.remove()) ? undefined : item.snapshot().error),
    })
    if (isGone) onBack()
  }
  const canEdit = mayWrite(view)
  return (
    <div className={styles.page}>
      <PageHeader
        title={
          <button
            type="button"
            className={styles.title}
            disabled={!canEdit}
            onClick={() => editing.begin({ kind: 'title' })}
          >
            <span className={styles.name}>{title}</span>
            {table && <Tag>{tr(roleNames[table.role])}</Tag>}
            {note && <small>{note}</small>}
          </button>
        }
        onBack={onBack}
        actions={
          <>
            <IconButton icon="refresh" label={tr('刷新')} onClick={() => void item.reload()} />
            {table?.role === 'owner' && (
              <IconButton icon="trash" label={tr('删除表格')} onClick={() => void remove()} />
            )}
          </>
        }
      />
      <ItemTrouble item={{ dropRefused: item.dropRefused, reload: editing.retry }} view={view} />
      {table ? (
        <>
          <ShownTable {...{ canEdit, editing, table }} others={view.others} />
          <Foot {...{ canEdit, editing, table }} />
          <BusySheet {...{ editing, item, table }} error={view.error} />
        </>
      ) : (
        !view.error && <ConversationSkeleton />
      )}
    </div>
  )
}

interface TableProps {
  table: CloudTable
  canEdit: boolean
  editing: TableEditing
}

function ShownTable({
  canEdit,
  editing,
  others,
  table,
}: TableProps & Pick<SharedView<unknown, CellPlace>, 'others'>) {
  const tr = useTr()
  const added = useStore(editing, ({ added }) => added)
  const current = useStore(editing.busy, ({ now }) => inCell(now?.what)?.cell.row)
  const { isCut, rows } = shownRows(table, current === undefined ? added : new Set([...added, current]))
  return (
    <TableGrid {...{ canEdit, editing, others, rows, table }}>
      {isCut && <p className={styles.cut}>{tr('已显示前 500 行(虚拟滚动在下一片)')}</p>}
    </TableGrid>
  )
}

/** One value that is being written, or how much there is. */
function Foot({ canEdit, editing, table }: TableProps) {
  const tr = useTr()
  const busy = useStore(editing.busy, ({ now }) => now?.what)
  const isOffline = useSyncExternalStore(network.onChange, network.isDown)
  const { isAdding, typed } = useStore(editing)
  const bar = { onCancel: editing.drop, onChange: editing.type, onDone: editing.done }
  if (busy?.kind === 'title')
    return <EditBar key="title" {...bar} label={tr('表名')} text={typed ?? table.title} />
  if (busy?.kind === 'columnName') {
    const column = table.columns.find(({ id }) => id === busy.col)
    if (column) return <EditBar key={column.id} {...bar} label={tr('列名')} text={typed ?? column.name} />
  }
  const date = busy?.kind === 'date' && findCell(table, busy.cell)
  if (date) {
    const { column, row } = date
    return (
      <EditBar
        key={`${row.id} ${column.id}`}
        {...bar}
        type="date"
        label={column.name}
        text={typed ?? tableCellText(row, column)}
      />
    )
  }
  return (
    <footer className={styles.foot}>
      {canEdit && (
        <Button
          kind="text"
          icon="plus"
          busy={isAdding}
          disabled={isOffline}
          onClick={() => void editing.addRow()}
        >
          {tr('加一行')}
        </Button>
      )}
      <span className={styles.count}>
        {table.rows.length}
        {tr(' 行')}
      </span>
    </footer>
  )
}
