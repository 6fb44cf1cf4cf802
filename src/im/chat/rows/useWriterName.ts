import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { colleagueOfAccount, isGroupChat } from '#shared/im/conversationIds.ts'
import { nameOfFace } from '#shared/im/conversations.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useConv, useGroupInfo } from '../ChatContext.ts'

/** How the one who wrote a message is called here. An AI's account says nothing to people. */
export function useWriterName({ agentId, sender }: Pick<ImMessage, 'agentId' | 'sender'>): string {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const conv = useConv()
  const id = colleagueOfAccount(sender)
  const inGroup = useGroupInfo(
    ({ agents }) => id && agents.find(({ colleagueId }) => colleagueId === (agentId ?? id))?.name,
  )
  const inList = useStore(messaging.chats, () => {
    const row = id === undefined ? undefined : messaging.chats.find(conv)
    if (!isGroupChat(conv)) return row?.title
    return row && nameOfFace(row, sender)
  })
  return id === undefined ? displayNameOf(sender) : inGroup || inList || tr('AI同事')
}
