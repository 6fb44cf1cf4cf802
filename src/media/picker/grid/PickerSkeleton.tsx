/*
 * Draws a busy grid of empty cells, handing the stylesheet the column count that gridMetrics picks
 * for the window's width.
 */
import type { CSSProperties } from 'react'
import { useWindowSize } from '#ui/theme/safeArea.ts'
import { gridMetrics } from './gridMath.ts'
import styles from './PickerSkeleton.module.css'

/**
 * 24 fills whole rows whether there are 4 or 6 columns.
 */
const cells = Array.from({ length: 24 }, (_, at) => at)

/** Where thumbnails will stand. */
export function PickerSkeleton() {
  const { cols } = gridMetrics(useWindowSize().width)
  return (
    <div className={styles.cells} aria-busy="true" style={{ '--cols': cols } as CSSProperties}>
      {cells.map((at) => (
        <i key={at} />
      ))}
    </div>
  )
}
