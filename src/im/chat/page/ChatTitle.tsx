/*
 * Draws the chat's name with the marks that belong to its kind, all derived from the conversation
 * id and its row. The row can be absent, so the count waits for it and the peer's bot flag is read
 * optionally.
 */
import { PersonBadge } from '#people/contacts/PersonBadge.tsx'
import { usePersonMarks } from '#people/contacts/useContacts.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { AgentBadge } from '../AgentBadge.tsx'
import { useConv, useConversation } from '../ChatContext.ts'
import { chatKindOf, directPeer } from '../chatKind.ts'
import styles from './ChatTitle.module.css'

/** How the chat is called, and what one has to know of it. */
export function ChatTitle() {
  const conv = useConv()
  const row = useConversation()
  const kind = chatKindOf(conv, row)
  const chatTitle = useChatTitle(conv, row)
  const peer = directPeer(conv, row)
  const markOf = usePersonMarks(useIm().ctl)
  // A group's count adds people and agents: 5 members and 2 agents show as (7).
  return (
    <span className={styles.title}>
      <bdi className={styles.name}>{chatTitle}</bdi>
      {kind === 'group' && row && <span className={styles.count}>({row.memberCount + row.agentCount})</span>}
      {(kind === 'colleague' || kind === 'assistant') && <AgentBadge assistant={kind === 'assistant'} />}
      {peer && <PersonBadge mark={markOf(peer, { flag: row?.peerBot })} />}
    </span>
  )
}
