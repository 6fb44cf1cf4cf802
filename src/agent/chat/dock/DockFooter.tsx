import type { ReactNode } from 'react'
import { AiContentNote } from '#account/consent/AiContentNote.tsx'
import { ComposerFooter } from '#ui/thread/ComposerFooter.tsx'
import styles from './DockFooter.module.css'

interface Props {
  isWorking: boolean
  /** What goes on, in a few words. */
  children: ReactNode
}

/** The line under the dock of a conversation with an AI. Only work is read out, not how to send. */
export const DockFooter = ({ isWorking, children }: Props) => (
  <ComposerFooter>
    <span className={styles.state}>
      {!isWorking && children}
      <span role="status" className={styles.state}>
        {isWorking && (
          <>
            <span className={styles.wave} aria-hidden="true">
              <i />
              <i />
              <i />
            </span>
            {children}
          </>
        )}
      </span>
    </span>
    <AiContentNote />
  </ComposerFooter>
)
