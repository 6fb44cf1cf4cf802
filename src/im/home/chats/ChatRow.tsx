import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Badge, BadgeDot } from '#ui/kit/Badge.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { ChatFace } from '../../ChatFace.tsx'
import styles from './ChatRow.module.css'
import type { ChatPreview } from './chatPreview.ts'

interface Props {
  row: ImConversation
  title: string
  /** Stands behind the title. */
  tags: ReactNode
  preview: ChatPreview
  /** It stands beside the list. */
  isOpen: boolean
  onOpen: (row: ImConversation) => void
  onHold: (row: ImConversation) => void
}

/** One conversation in the list, always of the same height. */
export function ChatRow({ row, title, tags, preview, isOpen, onOpen, onHold }: Props) {
  const tr = useTr()
  const hold = useLongPress(() => onHold(row))
  const { atMe, last, muted, pinned, unread, unreadMark } = row
  return (
    <button
      type="button"
      className={styles.row}
      aria-current={isOpen || undefined}
      onClick={() => onOpen(row)}
      {...hold}
    >
      <ChatFace conv={row.id} row={row} title={title} />
      <span className={styles.words}>
        <span className={styles.line}>
          <bdi className={styles.name} data-unread={unread > 0 || undefined}>
            {title}
          </bdi>
          {tags}
          <span className={styles.time}>{last && formatChatTime(last.at)}</span>
        </span>
        <span className={styles.line}>
          <span className={styles.preview}>
            {atMe && unread > 0 && <strong className={styles.atMe}>{tr('@我')} </strong>}
            <PreviewWords preview={preview} />
          </span>
          {muted && <Icon name="bellOff" size={16} />}
          {pinned && <Icon name="pin" size={16} />}
          {unread > 0 ? (
            <Badge count={unread} quiet={muted} />
          ) : (
            unreadMark && <BadgeDot label={tr('标记未读')} />
          )}
        </span>
      </span>
    </button>
  )
}

function PreviewWords({ preview: { isBot, sender, text } }: { preview: ChatPreview }) {
  const tr = useTr()
  if (sender === undefined) return text
  return (
    <>
      <bdi>{sender}</bdi>
      {isBot ? (
        <>
          {' '}
          <Tag>{tr('机器人')}</Tag>{' '}
        </>
      ) : (
        ': '
      )}
      {text}
    </>
  )
}
