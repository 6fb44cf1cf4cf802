import { memo } from 'react'
import { useStore } from '#ui/useStore.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { usePicker } from '../screen/PickerContext.ts'
import { AddMoreTile } from './AddMoreTile.tsx'
import styles from './GridRow.module.css'
import { gridGap } from './gridMath.ts'
import cells from './PickerCell.module.css'
import { PickerCell } from './PickerCell.tsx'
import type { WakingRows } from './WakingRows.ts'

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
  waking: WakingRows
}

/** Rows that stay while the grid scrolls aren't drawn anew. */
export const GridRow = memo(function GridRow({ session, row, cols, cell, px, limited, waking }: Props) {
  const awake = useStore(waking, () => waking.has(row))
  const first = row * cols
  return (
    <div className={styles.row} style={{ top: row * (cell + gridGap), height: cell }}>
      {Array.from({ length: cols }, (_, column) => first + column).map((index) => {
        if (index >= session.total) return limited && index === session.total && <AddMoreTile key={index} />
        return awake ? (
          <PickerCell key={index} session={session} index={index} row={row} px={px} />
        ) : (
          <SleepingCell key={index} session={session} index={index} px={px} />
        )
      })}
    </div>
  )
})

/** Only the picture, if it was there before. */
function SleepingCell({ session, index, px }: { session: MediaLibrarySession; index: number; px: number }) {
  const picker = usePicker()
  const item = session.itemAt(index)
  const src = item && picker.thumbs.isLoaded(item.id) ? picker.urlOf(item, 't', px, session) : ''
  return <div className={cells.cell}>{src && <img className={cells.picture} src={src} alt="" />}</div>
}
