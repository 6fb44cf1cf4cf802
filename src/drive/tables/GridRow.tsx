import type { CSSProperties } from 'react'
import { CellContent } from './CellContent.tsx'
import { cellLook } from './cellLook.ts'
import { readCellText } from './cellTexts.ts'
import type { CloudTableColumn, CloudTableRow } from './cloudTable.ts'
import type { Stretch } from './gridLayout.ts'
import { asCell, asRow } from './gridRoles.ts'
import styles from './TableGrid.module.css'

/** So much of a text is read out. */
const mostLetters = 200

interface CellProps {
  role: ReturnType<typeof asCell>
  /** What tells its row from others. */
  rowName: string
  column: CloudTableColumn
  row: CloudTableRow
  /** Where it lies and how large it is. */
  style: CSSProperties
}

export function GridCell({ column, role, row, rowName, style }: CellProps) {
  const text = readCellText(row, column).slice(0, mostLetters)
  return (
    <div {...role} className={styles.place} style={style}>
      <button
        type="button"
        className={styles.cell}
        style={cellLook(row.styles.get(column.id))}
        data-row={row.id}
        data-col={column.id}
        aria-label={`${rowName} ${column.name} ${text}`.trim()}
      >
        <CellContent column={column} row={row} />
      </button>
    </div>
  )
}

interface RowProps {
  grid: string
  /** Counted from 0. */
  at: number
  row: CloudTableRow
  /** Those in sight, without the first, which stands still beside them. */
  cells: readonly { at: number; column: CloudTableColumn; stretch: Stretch }[]
  stretch: Stretch
  /** Its first cell says which it is. */
  name: string
}

export const GridRow = ({ at, cells, grid, name, row, stretch }: RowProps) => (
  <div
    {...asRow(grid, at, [0, ...cells.map((cell) => cell.at)])}
    className={styles.row}
    style={{ left: cells[0]?.stretch.start, top: stretch.start, height: stretch.size }}
  >
    {cells.map(({ at: place, column, stretch }) => (
      <GridCell
        key={column.id}
        role={asCell(grid, at, place)}
        column={column}
        row={row}
        rowName={name}
        style={{ width: stretch.size }}
      />
    ))}
  </div>
)
