import { useHosts } from '#hosts/list/useHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { useColleagues } from '#people/roster/useColleagues.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isGroupChat, newChatPeer } from '#shared/im/conversationIds.ts'
import { conversationLabel, type ImConversation } from '#shared/im/conversations.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from './Im.ts'

export const useConversationTitles = () => useConversationTitlesOf(useIm().ctl)

/** How conversations are called here: people by the names that the user knows them by, assistants by their computer. */
export function useConversationTitlesOf(ctl: MultiNodeController) {
  const tr = useTr()
  const { displayNameOf } = useContactNameResolver(ctl)
  const { rows: colleagues } = useColleagues(ctl)
  const hosts = useHosts(ctl)
  return (row: ImConversation) => {
    switch (row.kind) {
      case 'direct':
        return displayNameOf(row.peer)
      case 'colleague-private':
        return colleagues.find(({ id }) => id === row.colleagueId)?.name || row.title || tr('AI同事')
      case 'assistant-private': {
        const host = hosts.find(({ device }) => device === row.assistantHostId)
        return host ? `${tr('助理')} · ${host.name || host.device}` : row.title || tr('助理')
      }
    }
    return conversationLabel(row, tr)
  }
}

/** The title of a chat that may not be in the list: a new one, a deleted one, or a group that the user has left. */
export function useChatTitle(conv: string, row: ImConversation | undefined) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const conversationTitle = useConversationTitles()
  const { displayNameOf } = useContactNameResolver(ctl)
  const groupTitle = useStore(messaging.groups.of(conv), ({ info }) => info?.title)
  if (row) return conversationTitle(row)
  if (isGroupChat(conv)) return groupTitle || tr('群聊')
  const peer = newChatPeer(conv)
  return peer === undefined ? tr('聊天记录') : displayNameOf(peer)
}
