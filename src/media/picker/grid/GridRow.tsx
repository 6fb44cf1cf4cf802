import { memo } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { AddMoreTile } from './AddMoreTile.tsx'
import styles from './GridRow.module.css'
import { gridGap } from './gridMath.ts'
import { PickerCell } from './PickerCell.tsx'

interface Props {
  session: MediaLibrarySession
  row: number
  cols: number
  /** The side of a cell. */
  cell: number
  /** Of the thumbnails. */
  px: number
  /** The last cell lets the user choose more items. */
  limited: boolean
}

/** Rows that stay while the grid scrolls aren't drawn anew. */
export const GridRow = memo(function GridRow({ session, row, cols, cell, px, limited }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const first = row * cols
  return (
    <div className={styles.row} style={{ top: row * (cell + gridGap), height: cell }}>
      {Array.from({ length: cols }, (_, column) => first + column).map((index) =>
        index < session.total ? (
          <PickerCell key={index} {...{ session, index, row, px, tr, locale }} />
        ) : (
          limited && index === session.total && <AddMoreTile key={index} />
        ),
      )}
    </div>
  )
})
