/*
 * Draws a parsed table in groups of rows, so that a long one doesn't have to be put into the page
 * at once. Column widths and number alignment are worked out once from all rows and handed to each
 * group. A group watches its own tbody through the shared NearViewport and holds its place with
 * one tall cell until it is reached.
 */
import { memo, useRef } from 'react'
import type { TablePreview } from '../parsing/messages.ts'
import styles from './document.module.css'
import type { NearViewport } from './NearViewport.ts'
import { type TableColumn, tableColumns } from './tableColumns.ts'
import { useReached } from './useReached.ts'

/**
 * 100 rows make groups of 40, 40 and 20. An undrawn group reserves 40 px for each row, so a full
 * one keeps 1600 px.
 */
const rowsPerGroup = 40

interface Props {
  table: TablePreview
  sight: NearViewport
}

/** Rows with their numbers in the file. */
export function TableView({ table, sight }: Props) {
  // Without numbers from the parser the rows count from 1.
  const { rows, numbers = rows.map((_, row) => row + 1) } = table
  // The first row sets how many columns there are, so the other rows must have just as many cells.
  const columns = tableColumns(rows)
  const groups = Array.from({ length: Math.ceil(rows.length / rowsPerGroup) }, (_, index) =>
    rows.slice(index * rowsPerGroup, (index + 1) * rowsPerGroup),
  )
  return (
    <table className={styles.table}>
      <colgroup>
        <col className={styles.numbers} />
        {columns.map(({ letters }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: columns are their places
          <col key={index} style={{ width: `calc(${(letters + 1).toFixed(1)} * var(--letter) + 26px)` }} />
        ))}
      </colgroup>
      {groups.map((group, index) => (
        <RowGroup
          // biome-ignore lint/suspicious/noArrayIndexKey: and so are rows
          key={index}
          rows={group}
          numbers={numbers.slice(index * rowsPerGroup, (index + 1) * rowsPerGroup)}
          columns={columns}
          sight={sight}
        />
      ))}
    </table>
  )
}

interface GroupProps {
  rows: readonly (readonly string[])[]
  numbers: readonly number[]
  columns: readonly TableColumn[]
  sight: NearViewport
}

/** Drawn when it first comes near the viewport; before that it only keeps its room. */
const RowGroup = memo(function RowGroup({ rows, numbers, columns, sight }: GroupProps) {
  const body = useRef<HTMLTableSectionElement>(null)
  // It never turns back to false: a group once drawn stays drawn when it leaves the viewport.
  const isDrawn = useReached(body, sight)
  return (
    <tbody ref={body}>
      {isDrawn ? (
        rows.map((cells, row) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: rows are their numbers
          <tr key={row}>
            <th scope="row">{numbers[row]}</th>
            {cells.map((text, column) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: columns are their places
              <td key={column} className={columns[column]!.isNumeric ? styles.numeric : undefined}>
                {text}
              </td>
            ))}
          </tr>
        ))
      ) : (
        <tr>
          <td style={{ height: rows.length * 40 }} />
        </tr>
      )}
    </tbody>
  )
})
