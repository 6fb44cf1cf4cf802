import { machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'
import { MachineTurnNote } from './MachineTurnNote.tsx'
import styles from './message.module.css'
import { UserText } from './own/UserText.tsx'

/** Something that was delivered into the conversation while the assistant worked. */
export function NoteInsertion({ id, text }: { id: string; text: string }) {
  const turn = machineTurnOf(text, id)
  if (turn) return <MachineTurnNote turn={turn} text={text} />
  return (
    <div className={styles.mine}>
      <UserText id={id} text={text} />
    </div>
  )
}
