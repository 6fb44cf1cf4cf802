import { useTr } from '#i18n/locale.ts'
import { backgroundEndNotice } from './backgroundEndNotice.ts'
import { machineNote } from './machineNote.ts'
import styles from './message.module.css'
import { DividerLine, NoteCard } from './Notes.tsx'
import { UserText } from './UserMessage.tsx'

/** Something that was delivered into the conversation while the assistant worked. */
export function NoteInsertion({ id, text }: { id: string; text: string }) {
  const tr = useTr()
  const note = machineNote(text)
  if (note) return <NoteCard {...note} title={tr(note.title)} />
  const notice = backgroundEndNotice(text, tr)
  if (notice) return <DividerLine>{notice}</DividerLine>
  return (
    <div className={styles.mine}>
      <UserText id={id} text={text} />
    </div>
  )
}
