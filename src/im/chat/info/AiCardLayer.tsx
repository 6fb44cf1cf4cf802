/*
 * Chooses the card by the conversation's row: an assistant's host comes first, then a colleague's
 * id.
 */
import type { Close } from '#ui/layers/Over.tsx'
import { AssistantCard } from '../../people/AssistantCard.tsx'
import { ColleagueCard } from '../../people/ColleagueCard.tsx'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation } from '../ChatContext.ts'

/** The AI with which the user talks here. */
export function AiCardLayer({ onClose }: { onClose: Close }) {
  const conv = useConv()
  const row = useConversation()
  const title = useChatTitle(conv, row)
  if (row?.assistantHostId) return <AssistantCard device={row.assistantHostId} onClose={onClose} />
  // Without a row, or with neither id, nothing is drawn, though the hooks above have run in any
  // case.
  if (!row?.colleagueId) return null
  return <ColleagueCard colleagueId={row.colleagueId} title={title} conv={conv} onClose={onClose} />
}
