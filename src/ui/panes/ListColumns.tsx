import { type ReactNode, useContext } from 'react'
import { LaterPageContext } from '../layers/laterPages.ts'
import { KeepAlivePane } from './KeepAlivePane.tsx'
import styles from './ListColumns.module.css'
import type { PaneMotion } from './paneEntry.ts'
import { SplitDetailPane } from './SplitDetailPane.tsx'
import { SplitHome } from './SplitHome.tsx'
import { SplitParallelContext } from './SplitParallelContext.ts'
import type { SplitLeft } from './splitWidth.ts'

interface Props {
  wide: boolean
  split: SplitLeft
  list: ReactNode
  /** The detail is open: in one column it then stands in the list's place. */
  open: boolean
  /** When it was opened last: what lies over the list since before then makes room until it is left. */
  openedAt?: number | undefined
  /** How the list comes back. */
  motion?: PaneMotion
  /** Names what the detail shows, and how deep that lies. */
  selection?: unknown
  depth?: number
  children?: ReactNode
}

/** A list and its detail. Both stay as they are when the window changes between one column and two. */
export function ListColumns(props: Props) {
  const { wide, split, list, open, openedAt = 0, motion, selection, depth = 0, children } = props
  const latest = Math.max(useContext(LaterPageContext), open ? openedAt : 0)
  return (
    <div className={styles.columns} data-narrow={!wide || undefined} data-open={open || undefined}>
      <SplitHome
        split={split}
        list={
          <KeepAlivePane active={wide || !open} motion={wide || motion !== 'pop' ? 'none' : 'pop'}>
            <LaterPageContext value={latest}>{list}</LaterPageContext>
          </KeepAlivePane>
        }
      >
        <SplitDetailPane
          selection={selection}
          depth={depth}
          nested={!wide}
          open={open}
          isPage={open && !wide}
        >
          <SplitParallelContext value={wide}>{children}</SplitParallelContext>
        </SplitDetailPane>
      </SplitHome>
    </div>
  )
}
