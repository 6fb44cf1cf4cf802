import { useTr } from '#i18n/locale.ts'
import { PersonBadge } from '#people/contacts/PersonBadge.tsx'
import { usePersonMarks } from '#people/contacts/useContacts.ts'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { AgentBadge } from '../AgentBadge.tsx'
import { useConv, useConversation } from '../ChatContext.ts'
import { chatKindOf, directPeer } from '../chatKind.ts'
import styles from './ChatTitle.module.css'

/** How the chat is called, and what one has to know of it. */
export function ChatTitle() {
  const tr = useTr()
  const conv = useConv()
  const row = useConversation()
  // The list of chats doesn't hold a group any longer in which the user isn't.
  const groupTitle = useStore(useIm().messaging.groups.of(conv), ({ info }) => info?.title) || tr('群聊')
  const kind = chatKindOf(conv, row)
  const chatTitle = useChatTitle(conv, row) || (kind === 'group' && groupTitle)
  const peer = directPeer(conv, row)
  const markOf = usePersonMarks(useIm().ctl)
  return (
    <span className={styles.title}>
      <bdi className={styles.name}>{chatTitle}</bdi>
      {kind === 'group' && row && <span className={styles.count}>({row.memberCount + row.agentCount})</span>}
      {(kind === 'colleague' || kind === 'assistant') && <AgentBadge assistant={kind === 'assistant'} />}
      {peer && <PersonBadge mark={markOf(peer, { flag: row?.peerBot })} />}
    </span>
  )
}
