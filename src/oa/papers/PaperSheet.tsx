/*
 * Frames the caller's fields in a tall sheet, with a note below them and one send button in its
 * actions. It keeps no state, so progress and permission to send come from the caller.
 */
import type { ReactNode } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import type { LeaveQuestion } from '#ui/layers/leaving.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './PaperSheet.module.css'

interface Props {
  title: string
  close: Close
  mayClose: LeaveQuestion
  /** Says what the button does, or is doing. */
  action: string
  /**
   * Keeps the button from being disabled even when canSend is false.
   */
  busy: boolean
  canSend: boolean
  /**
   * Its promise isn't awaited, so failures have to be handled inside it.
   */
  onSend: () => Promise<void>
  /** Who will read it. */
  note: string
  children: ReactNode
}

/** Where something is written that others will read. */
export const PaperSheet = (props: Props) => (
  <Sheet
    title={props.title}
    tall
    close={props.close}
    mayClose={props.mayClose}
    actions={
      <Button
        kind="primary"
        size="tall"
        busy={props.busy}
        disabled={!props.canSend && !props.busy}
        onClick={() => void props.onSend()}
      >
        {props.action}
      </Button>
    }
  >
    <div className={styles.form}>
      {props.children}
      <p className={styles.note}>{props.note}</p>
    </div>
  </Sheet>
)
