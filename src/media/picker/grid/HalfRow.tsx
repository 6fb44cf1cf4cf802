import { memo } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { AddMoreTile } from './AddMoreTile.tsx'
import { gridGap } from './gridMath.ts'
import styles from './HalfRow.module.css'
import { PickerCell } from './PickerCell.tsx'

interface Props {
  session: MediaLibrarySession
  /** Two of them make a row. */
  half: number
  cols: number
  /** The side of a cell. */
  cell: number
  /** Of the thumbnails. */
  px: number
  /** The last cell lets the user choose more items. */
  limited: boolean
}

/** Those that stay while the grid scrolls aren't drawn anew. */
export const HalfRow = memo(function HalfRow({ session, half, cols, cell, px, limited }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const step = cell + gridGap
  const row = half >> 1
  const count = cols / 2
  const first = half * count
  return (
    <div
      className={styles.row}
      style={{
        top: row * step,
        left: (half % 2) * count * step,
        width: count * step - gridGap,
        height: cell,
      }}
    >
      {Array.from({ length: count }, (_, column) => first + column).map((index) =>
        index < session.total ? (
          <PickerCell key={index} {...{ session, index, row, px, tr, locale }} />
        ) : (
          limited && index === session.total && <AddMoreTile key={index} />
        ),
      )}
    </div>
  )
})
