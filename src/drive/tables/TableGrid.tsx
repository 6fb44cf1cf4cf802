import { type ReactNode, useId, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import type { Present } from '../shared/sharedKind.ts'
import { CellOverlays } from './CellOverlays.tsx'
import { readCellText } from './cellTexts.ts'
import type { CloudTable, CloudTableRow } from './cloudTable.ts'
import { GridCell, GridRow } from './GridRow.tsx'
import { gridLayout } from './gridLayout.ts'
import { asCell, asColumnName, asHead, asTable } from './gridRoles.ts'
import type { TableEditing } from './TableEditing.ts'
import styles from './TableGrid.module.css'
import type { CellPlace } from './tableKind.ts'
import { lookSheetHeight, useAddedRowInSight, useCellInSight } from './useCellInSight.ts'
import { useCellPresses } from './useCellPresses.ts'
import { isWithin, useCellsNearby } from './useCellsNearby.ts'
import { useTabAlongRows } from './useTabAlongRows.ts'

interface Props {
  table: CloudTable
  canEdit: boolean
  /** Those that are shown. */
  rows: readonly CloudTableRow[]
  others: readonly Present<CellPlace>[]
  editing: TableEditing
  /** Stands below the last row. */
  children: ReactNode
}

/** Only the rows around what is in sight are drawn; the first column and the names of all columns stand still. */
export function TableGrid({ canEdit, children, editing, others, rows, table }: Props) {
  const tr = useTr()
  const grid = useId()
  const scroller = useRef<HTMLDivElement>(null)
  const near = useCellsNearby(scroller)
  const isCovered = useStore(editing.busy, ({ now }) => now?.what.kind === 'style')
  const isWide = useWideLayout()
  const layout = gridLayout(table.columns, rows, isWide)
  useCellInSight(scroller, editing, layout)
  useAddedRowInSight(scroller, editing, layout)
  useTabAlongRows(scroller, editing)
  const presses = useCellPresses({
    tap: editing.beginCellEdit,
    hold: (cell) => editing.begin({ kind: 'style', cell }),
  })

  const [first] = table.columns
  const further = table.columns.flatMap((column, at) => {
    const stretch = layout.across[at]!
    return at > 0 && isWithin(stretch, near.left, near.right) ? [{ at, column, stretch }] : []
  })
  const drawn = rows.flatMap((row, at) => {
    const stretch = layout.down[at]!
    if (!first || !isWithin(stretch, near.top, near.bottom)) return []
    const place = `${at + 1}`
    return [{ at, row, stretch, place, name: readCellText(row, first).slice(0, 40) || place }]
  })
  const overlays = { editing, layout, others }
  return (
    <div ref={scroller} className={styles.scroller} {...presses}>
      <div
        {...asTable(table.title || tr('云表格'), rows.length, table.columns.length)}
        className={styles.canvas}
        style={{ paddingBottom: isCovered ? lookSheetHeight : undefined }}
      >
        <ColumnNames {...{ canEdit, editing, table }} widths={layout.across.map(({ size }) => size)} />
        <div className={styles.body} style={{ width: layout.width, height: layout.height }}>
          {first && (
            <div className={styles.first} style={{ width: layout.across[0]!.size }}>
              {drawn.map(({ at, place, row, stretch }) => (
                <GridCell
                  key={row.id}
                  role={asCell(grid, at, 0)}
                  column={first}
                  row={row}
                  rowName={place}
                  style={{ top: stretch.start, width: layout.across[0]!.size, height: stretch.size }}
                />
              ))}
              <CellOverlays {...overlays} inFirst />
            </div>
          )}
          {drawn.map(({ at, name, row, stretch }) => (
            <GridRow key={row.id} {...{ at, grid, name, row, stretch }} cells={further} />
          ))}
          <CellOverlays {...overlays} inFirst={false} />
        </div>
      </div>
      {children}
    </div>
  )
}

interface NamesProps {
  table: CloudTable
  canEdit: boolean
  widths: readonly number[]
  editing: TableEditing
}

function ColumnNames({ canEdit, editing, table, widths }: NamesProps) {
  const tr = useTr()
  const current = useStore(editing.busy, ({ now }) => (now && 'col' in now.what ? now.what.col : undefined))
  return (
    <div {...asHead} className={styles.head}>
      {table.columns.map(({ id, name, type }, at) => {
        const content = (
          <>
            <span className={styles.name}>{name}</span>
            {type === 'formula' && <span className={styles.formula}>{' ƒ'}</span>}
          </>
        )
        return (
          <div
            key={id}
            {...asColumnName(at)}
            className={styles.columnName}
            style={{ width: widths[at] }}
            data-current={id === current || undefined}
          >
            {canEdit ? (
              <button
                type="button"
                className={styles.nameButton}
                aria-haspopup="dialog"
                onClick={() => editing.begin({ kind: 'column', col: id })}
              >
                {content}
              </button>
            ) : (
              content
            )}
          </div>
        )
      })}
      {canEdit && (
        <button
          type="button"
          className={styles.add}
          aria-label={tr('加列')}
          aria-haspopup="dialog"
          onClick={() => editing.begin({ kind: 'newColumn' })}
        >
          <Icon name="plus" size={16} full />
        </button>
      )}
    </div>
  )
}
