import type { ReactNode } from 'react'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import type { PaneMotion } from '#ui/panes/paneEntry.ts'
import { SplitDetailPane } from '#ui/panes/SplitDetailPane.tsx'
import { SplitHome } from '#ui/panes/SplitHome.tsx'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import styles from './TabColumns.module.css'

interface Props {
  wide: boolean
  split: SplitLeft
  list: ReactNode
  /** The detail is open: in one column it then stands in the list's place. */
  open: boolean
  /** How the list comes back. */
  motion?: PaneMotion
  /** Names what the detail shows, and how deep that lies. */
  selection?: unknown
  depth?: number
  children?: ReactNode
}

/** A list and its detail. Both stay as they are when the window changes between one column and two. */
export function TabColumns({ wide, split, list, open, motion, selection, depth = 0, children }: Props) {
  return (
    <div className={styles.columns} data-narrow={!wide || undefined} data-open={open || undefined}>
      <SplitHome
        split={split}
        list={
          <KeepAlivePane active={wide || !open} motion={wide || motion !== 'pop' ? 'none' : 'pop'}>
            {list}
          </KeepAlivePane>
        }
      >
        <SplitDetailPane selection={selection} depth={depth} nested={!wide}>
          {children}
        </SplitDetailPane>
      </SplitHome>
    </div>
  )
}
