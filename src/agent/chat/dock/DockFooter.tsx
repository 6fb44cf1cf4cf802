import type { ReactNode } from 'react'
import { AiContentNote } from '#account/consent/AiContentNote.tsx'
import { ComposerFooter } from '#ui/thread/ComposerFooter.tsx'
import styles from './DockFooter.module.css'

interface Props {
  isWorking: boolean
  /** What goes on, in a few words. */
  children: ReactNode
}

/** The line under the dock of a conversation with an AI. */
export const DockFooter = ({ isWorking, children }: Props) => (
  <ComposerFooter>
    <span role="status" className={styles.state}>
      {isWorking && (
        <span className={styles.wave} aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
      )}
      {children}
    </span>
    <AiContentNote />
  </ComposerFooter>
)
