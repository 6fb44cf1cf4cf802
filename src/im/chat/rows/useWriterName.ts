/*
 * Picks the name shown for the writer of a message. It first finds out which AI wrote it, if any,
 * then tries the sources in turn: the group, the computer of an assistant, the row of the chat.
 * People have no such id and end at the contacts; an AI that nothing names gets a general word.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { useController } from '#relay/useController.ts'
import { hostOfAssistant, partnerIdOf } from '#shared/im/agentIds.ts'
import { colleagueOfAccount } from '#shared/im/conversationIds.ts'
import { nameOfFace } from '#shared/im/conversations.ts'
import { useIm } from '../../Im.ts'
import { useConversation } from '../ChatContext.ts'
import { useAgentInGroup, useWritingAgent, type Written } from './useAgent.ts'

/** How the one who wrote a message is called here. An AI's account says nothing to people. */
export function useWriterName(message: Written): string {
  const tr = useTr()
  const { ctl } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const agentId = useWritingAgent(message)
  const device = hostOfAssistant(agentId)
  const computer = useController(ctl, (ctl) =>
    device === undefined ? undefined : ctl.hosts.find((host) => host.device === device)?.name,
  )
  const { sender } = message
  const inGroup = useAgentInGroup(agentId)?.name
  const inList = useConversation((row) => {
    if (agentId === undefined || !row) return undefined
    // In a chat with this very AI the title is its name; elsewhere the row is asked for the face
    // of the sender.
    return partnerIdOf(row) === agentId ? row.title : nameOfFace(row, sender)
  })
  // Empty names fall through as well. An assistant on a host called "Mac" becomes "助理 · Mac"; if
  // its host isn't listed, the row is asked next.
  const known = inGroup || (computer && `${tr('助理')} · ${computer}`) || inList
  if (known) return known
  if (device !== undefined) return tr('助理')
  // This looks at the account alone, so it also catches an AI whose id couldn't be found from the
  // message.
  return colleagueOfAccount(sender) === undefined ? displayNameOf(sender) : tr('AI同事')
}
