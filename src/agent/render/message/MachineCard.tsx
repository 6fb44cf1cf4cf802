import { ColleagueMark, type GroupReceipt } from '#agent/delegations/marks/ColleagueMark.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MachineCardContent } from './cardOfTurn.ts'
import { NoteCard } from './Notes.tsx'

interface Props {
  card: MachineCardContent
  receipt?: GroupReceipt
}

export function MachineCard({ card, receipt }: Props) {
  const tr = useTr()
  if (card.mark) return <ColleagueMark mark={card.mark} receipt={receipt} />
  return <NoteCard {...card.note} title={tr(card.note.title)} />
}
