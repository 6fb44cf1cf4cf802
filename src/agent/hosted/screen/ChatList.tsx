/*
 * Shows the chats that the store holds as rows, each of which can be opened or deleted. The rows
 * and the id of the chat in sight come from the same store, so the mark on the current row follows
 * it. Opening tells the parent first and then the chat; deleting asks the user before it reaches
 * the chat.
 */
import { sessionTimeLabel } from '#agent/sessions/rows/labels.ts'
import { useTr } from '#i18n/locale.ts'
import { Card } from '#ui/kit/Card.tsx'
import { LiveDots } from '#ui/kit/Dot.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { HostedChat } from '../HostedChat.ts'
import type { TopChatSessionRow } from '../records.ts'
import styles from './ChatList.module.css'

interface Props {
  chat: HostedChat
  /** A chat was chosen, be it the one in sight. */
  onOpen?: () => void
}

/** The chats of the account, newest first. */
export function ChatList({ chat, onOpen }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  const today = useToday()
  // A missing list and an empty one differ below: the first draws a skeleton, the second an
  // invitation to begin.
  const sessions = useStore(chat, ({ sessions }) => sessions)
  const current = useStore(chat, ({ id }) => id)
  // The parent is told even when the current chat is tapped, so a sheet around the list closes
  // then too. Only the second step is left out, which spares loading the same chat again.
  const open = (id: string) => {
    onOpen?.()
    if (id !== current) void chat.openTopChatSession(id)
  }
  const remove = async ({ id, title }: TopChatSessionRow) => {
    // A chat with no title, or an empty one, goes by the same fallback name here as in its row.
    const isSure = await confirm({
      title: tr('删除对话'),
      message: `${tr('确定删除「')}${title || tr('新聊天')}${tr('」？')}\n${tr('云端记录一并删除,不可恢复。')}`,
      confirmText: tr('删除'),
      danger: true,
    })
    if (isSure) await chat.deleteTopChat(id)
  }
  if (!sessions) return <ConversationSkeleton />
  if (sessions.length === 0) {
    return <EmptyState scene="message" text={tr('还没有对话，点下方「新建对话」开始。')} />
  }
  // Rows keep the order of the store; nothing is sorted here. A row without updatedAt hands 0 to
  // the time label.
  return (
    <Card>
      {sessions.map((row) => (
        <Row
          key={row.id}
          title={<span className={styles.title}>{row.title || tr('新聊天')}</span>}
          value={
            <span className={styles.state}>
              {row.running && <LiveDots label={tr('运行中')} />}
              {sessionTimeLabel(row.updatedAt ?? 0, today)}
            </span>
          }
          leads="nowhere"
          current={row.id === current}
          onClick={() => open(row.id)}
          action={
            <IconButton
              icon="trash"
              size={18}
              tone="faint"
              label={`${tr('删除对话')} ${row.title ?? ''}`.trim()}
              onClick={() => void remove(row)}
            />
          }
        />
      ))}
    </Card>
  )
}
