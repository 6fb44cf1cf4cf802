/*
 * Gives a function that turns the account of a sender into a name. The hooks gather everything
 * beforehand, so the function itself is plain and can be called in a loop over the hits.
 */
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { colleagueOfAccount, isGroupChat } from '#shared/im/conversationIds.ts'
import { nameOfFace } from '#shared/im/conversations.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation, useGroupInfo } from '../ChatContext.ts'

/** How those who write in the open chat are called. */
export function useSenderName() {
  const tr = useTr()
  const conv = useConv()
  const row = useConversation()
  const title = useChatTitle(conv, row)
  const { displayNameOf } = useContactNameResolver(useIm().ctl)
  const agents = useGroupInfo((group) => group.agents)
  return (sender: string) => {
    const id = colleagueOfAccount(sender)
    if (id === undefined) return displayNameOf(sender)
    // Outside a group the AI is the partner, and the title of the chat names it.
    if (!isGroupChat(conv)) return title
    const agent = agents?.find(({ colleagueId }) => colleagueId === id)
    if (agent?.name) return agent.name
    // An AI that the group doesn't list, or lists without a name, may still have a face in the
    // row; failing that, it gets the general word.
    return (row && nameOfFace(row, sender)) || tr('AI同事')
  }
}
