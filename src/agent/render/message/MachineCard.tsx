/*
 * Chooses the component for a machine's message by which field its content carries; content with
 * none of the four tested fields is taken as a question.
 */
import { ColleagueMark } from '#agent/delegations/marks/ColleagueMark.tsx'
import { cards } from '../cards.ts'
import type { ReceiptState } from '../contexts.ts'
import { CallTaskCard } from './calls/CallTaskCard.tsx'
import { CallToolNote } from './calls/CallToolNote.tsx'
import type { MachineCardContent } from './cardOfTurn.ts'
import { MessageReceipt } from './MessageReceipt.tsx'

interface Props {
  card: MachineCardContent
  receipt?: ReceiptState
}

export function MachineCard({ card, receipt }: Props) {
  if ('task' in card) return <CallTaskCard task={card.task} receipt={receipt} />
  if ('calledWords' in card) return <CallToolNote text={card.calledWords} receipt={receipt} />
  if ('mark' in card) return <ColleagueMark mark={card.mark} receipt={receipt} />
  // The cards above take the receipt state itself. The two below take a finished element, which is
  // undefined when there is no receipt.
  const tag = receipt && <MessageReceipt state={receipt} />
  return 'result' in card ? (
    <cards.callResult result={card.result} tag={tag} />
  ) : (
    <cards.callQuestion question={card.question} tag={tag} />
  )
}
