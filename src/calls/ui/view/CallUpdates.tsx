import styles from './CallUpdates.module.css'
import { isCallOver, type VoiceCallViewProps } from './callView.ts'

type Props = Pick<VoiceCallViewProps, 'cue' | 'error' | 'notice' | 'note' | 'state'>

/** What there is to say of the call besides how it stands. */
export function CallUpdates({ cue, notice, note, ...call }: Props) {
  const isOver = isCallOver(call)
  return (
    <div className={styles.updates}>
      {notice && !isOver && <p>{notice}</p>}
      <p role="status" className={styles.cue}>
        {!isOver && cue}
      </p>
      {note && <p>{note}</p>}
    </div>
  )
}
