import { useTr } from '#i18n/locale.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { recordItemPreview } from '#shared/im/previews.ts'
import { Badge } from '#ui/kit/Badge.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { useStore } from '#ui/useStore.ts'
import { ChatFace } from '../ChatFace.tsx'
import { useIm } from '../Im.ts'
import { useConversationTitles } from '../useChatTitle.ts'
import styles from './ImHome.module.css'

/** The user's conversations. */
export function ImHome() {
  const tr = useTr()
  const { messaging, places } = useIm()
  const { rows } = useStore(messaging.chats)
  const current = useStore(messaging.openChat, ({ conv }) => conv)
  const titleOf = useConversationTitles()
  return (
    <div className={styles.home}>
      <PageHeader large title={tr('会话')} />
      {rows.map((row) => (
        <ChatListRow
          key={row.id}
          row={row}
          title={titleOf(row)}
          isOpen={row.id === current}
          onOpen={() => places.openChat(row.id)}
        />
      ))}
    </div>
  )
}

interface RowProps {
  row: ImConversation
  title: string
  isOpen: boolean
  onOpen: () => void
}

function ChatListRow({ row, title, isOpen, onOpen }: RowProps) {
  const tr = useTr()
  const { last, unread } = row
  return (
    <button type="button" className={styles.row} aria-current={isOpen || undefined} onClick={onOpen}>
      <ChatFace conv={row.id} row={row} title={title} />
      <span className={styles.words}>
        <span className={styles.line}>
          <span className={styles.name} data-unread={unread > 0 || undefined}>
            {title}
          </span>
          <span className={styles.time}>{last && formatChatTime(last.at)}</span>
        </span>
        <span className={styles.line}>
          <span className={styles.preview}>{last && recordItemPreview(last, tr)}</span>
          {unread > 0 && <Badge count={unread} />}
        </span>
      </span>
    </button>
  )
}
