import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { hostOfAssistant, partnerIdOf } from '#shared/im/agentIds.ts'
import { nameOfFace } from '#shared/im/conversations.ts'
import { useIm } from '../../Im.ts'
import { useConversation } from '../ChatContext.ts'
import { useAgentInGroup, useWritingAgent, type Written } from './useAgent.ts'

/** How the one who wrote a message is called here. An AI's account says nothing to people. */
export function useWriterName(message: Written): string {
  const tr = useTr()
  const { displayNameOf } = useContactNameResolver(useIm().ctl)
  const agentId = useWritingAgent(message)
  const { sender } = message
  const inGroup = useAgentInGroup(agentId)?.name
  const inList = useConversation((row) => {
    if (agentId === undefined || !row) return undefined
    return partnerIdOf(row) === agentId ? row.title : nameOfFace(row, sender)
  })
  if (agentId === undefined) return displayNameOf(sender)
  return inGroup || inList || tr(hostOfAssistant(agentId) === undefined ? 'AI同事' : '助理')
}
