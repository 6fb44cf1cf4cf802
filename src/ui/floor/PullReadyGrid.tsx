import type { Ref } from 'react'
import styles from './PullReadyGrid.module.css'

/** Four cells that fill while a page is pulled down; all of them tell that it may be let go. */
export const PullReadyGrid = ({ ref }: { ref: Ref<HTMLDivElement> }) => (
  <div ref={ref} className={styles.cells} data-filled="" aria-hidden="true">
    <i />
    <i />
    <i />
    <i />
  </div>
)
