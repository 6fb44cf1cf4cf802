/*
 * Chooses how an insertion is drawn: text that machineTurnOf recognizes becomes a note with its
 * receipt, and the rest looks like a message of the user.
 */
import { machineTurnOf } from '#shared/transcript/envelopes/machineTurn.ts'
import type { ReceiptState } from '../contexts.ts'
import { MachineTurnNote } from './MachineTurnNote.tsx'
import { OwnMessage } from './own/OwnMessage.tsx'
import { UserMessageText } from './own/UserMessageText.tsx'

interface Props {
  id: string
  text: string
  receipt?: ReceiptState
}

/** Something that was delivered into the conversation while the assistant worked. */
export function NoteInsertion({ id, text, receipt }: Props) {
  // The id goes in beside the text, so both can count in the recognition.
  const turn = machineTurnOf(text, id)
  if (turn) return <MachineTurnNote turn={turn} text={text} receipt={receipt} />
  return (
    <OwnMessage>
      <UserMessageText id={id} text={text} />
    </OwnMessage>
  )
}
