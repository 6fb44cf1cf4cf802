import { ColleagueMark } from '#agent/delegations/marks/ColleagueMark.tsx'
import { useTr } from '#i18n/locale.ts'
import type { ReceiptState } from '../contexts.ts'
import { CallTaskCard } from './calls/CallTaskCard.tsx'
import { CallToolNote } from './calls/CallToolNote.tsx'
import type { MachineCardContent } from './cardOfTurn.ts'
import { NoteCard } from './Notes.tsx'

interface Props {
  card: MachineCardContent
  receipt?: ReceiptState
}

export function MachineCard({ card, receipt }: Props) {
  const tr = useTr()
  if ('task' in card) return <CallTaskCard task={card.task} receipt={receipt} />
  if ('calledWords' in card) return <CallToolNote text={card.calledWords} receipt={receipt} />
  if ('mark' in card) return <ColleagueMark mark={card.mark} receipt={receipt} />
  return <NoteCard {...card.note} title={tr(card.note.title)} />
}
