import { useTr } from '#i18n/locale.ts'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import { newChatPeer } from '#shared/im/conversationIds.ts'
import { conversationLabel, type ImConversation } from '#shared/im/conversations.ts'
import { useIm } from './Im.ts'

/** How conversations are called here: people by the names that the user knows them by. */
export function useConversationTitles() {
  const tr = useTr()
  const { displayNameOf } = usePeopleNames(useIm().ctl)
  return (row: ImConversation) =>
    row.kind === 'direct' ? displayNameOf(row.peer) : tr(conversationLabel(row))
}

/** The title of a chat that may be so new that the relay doesn't know it. */
export function useChatTitle(conv: string, row: ImConversation | undefined) {
  const titleOf = useConversationTitles()
  const { displayNameOf } = usePeopleNames(useIm().ctl)
  return row ? titleOf(row) : displayNameOf(newChatPeer(conv) ?? '')
}
