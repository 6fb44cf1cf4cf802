/*
 * Lays out one conversation as a single button with a face and two lines: name and time, then
 * preview and marks. The list decides title, preview, sizes and where the tags go, and the row
 * turns a tap into onOpen and a long press into onHold. Tags stand in exactly one of three places,
 * the last being a third line of their own.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Badge, BadgeDot } from '#ui/kit/Badge.tsx'
import type { Point } from '#ui/kit/Menu.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useToday } from '#ui/useToday.ts'
import { ChatFace } from '../../ChatFace.tsx'
import styles from './ChatRow.module.css'
import type { ChatPreview } from './chatPreview.ts'

interface Props {
  row: ImConversation
  title: string
  /** Stands behind the title. */
  tags: ReactNode
  /**
   * PreviewWords puts the sender before the text, if there is one.
   */
  preview: ChatPreview
  /** Something that the user wrote there wasn't sent. */
  hasFailed: boolean
  /**
   * Must be the height the list reckons with: it finds the rows to draw by dividing by it, and
   * another height would shift them against the scroll position.
   */
  height: number
  faceSize: number
  /** Where there is room for the tags; larger rows have a line for them. */
  tagsBeside: 'name' | 'preview' | 'nothing'
  /** It stands beside the list. */
  isOpen: boolean
  onOpen: (row: ImConversation) => void
  /** With the place of the mouse, where that asked. */
  onHold: (row: ImConversation, at?: Point) => void
}

/** One conversation in the list, as high as all others. */
export function ChatRow(props: Props) {
  // Both callbacks get the row passed back, so the list needs no knowledge of which row was
  // touched.
  const { row, title, tags, preview, hasFailed, height, faceSize, tagsBeside, isOpen, onOpen, onHold } = props
  const tr = useTr()
  const today = useToday()
  // These handlers are spread after onClick on the button, so one of the same name would replace
  // it.
  const hold = useLongPress((at) => onHold(row, at))
  // A count goes before the mark set by hand: the dot shows only when unread is 0, and atMe shows
  // only while something is unread.
  const { atMe, last, muted, pinned, unread, unreadMark } = row
  // Attributes get undefined instead of false so that React leaves them out; data-unread="false"
  // would still match a selector for the bare attribute. The bdi keeps a name written from right
  // to left from reordering what stands beside it.
  return (
    <button
      type="button"
      className={styles.row}
      style={{ height }}
      aria-current={isOpen || undefined}
      onClick={() => onOpen(row)}
      {...hold}
    >
      <ChatFace conv={row.id} row={row} title={title} size={faceSize} />
      <span className={styles.words}>
        <span className={styles.line}>
          <bdi className={`${styles.name} chat-scale`} data-unread={unread > 0 || undefined}>
            {title}
          </bdi>
          {tagsBeside === 'name' && tags}
          <span className={styles.time}>{last && formatChatTime(last.at, false, today)}</span>
        </span>
        <span className={styles.line}>
          {tagsBeside === 'preview' && tags}
          {hasFailed && (
            <span role="img" aria-label={tr('发送失败')} className={styles.failed}>
              <Icon name="warn" size={16} />
            </span>
          )}
          <span className={`${styles.preview} chat-scale`} dir="auto">
            {atMe && unread > 0 && (
              <>
                <strong className={styles.atMe} dir="auto">
                  {tr('@我')}
                </strong>{' '}
              </>
            )}
            <PreviewWords preview={preview} />
          </span>
          {muted && <Icon name="bellOff" size={16} />}
          {pinned && <Icon name="pin" size={16} />}
          {unread > 0 ? (
            <Badge count={unread} quiet={muted} />
          ) : (
            unreadMark && <BadgeDot label={tr('标记未读')} quiet={muted} />
          )}
        </span>
        {tagsBeside === 'nothing' && <span className={styles.line}>{tags}</span>}
      </span>
    </button>
  )
}

/**
 * Puts the sender before the text: “LIN: hi” for a person, while a bot's name is followed by its
 * tag and no colon. Without a sender the text stands alone, as in direct chats and notices. The
 * spaces are written out because JSX drops those at line breaks.
 */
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
