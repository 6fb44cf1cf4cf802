import { Fragment, useState } from 'react'
import { TranscriptMessage } from '#agent/render/TranscriptMessage.tsx'
import { useTr } from '#i18n/locale.ts'
import { dayBefore } from '#shared/text/changeTimes.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { ArchiveItem } from '../model.ts'
import styles from './ArchiveRows.module.css'
import { LoadEarlierButton } from './LoadEarlierButton.tsx'

const shownCharacters = 600

/** What the computer moved out of the transcript, above the messages. */
export function ArchiveRows({ chat }: { chat: ConversationCoordinator }) {
  const items = useStore(chat.archive, ({ items }) => items)
  return items.map((item, at) => (
    <Fragment key={item.index}>
      {item.index !== (items[at - 1]?.index ?? -1) + 1 && (
        <LoadEarlierButton chat={chat} before={item.index} />
      )}
      <div className="msg-mi" data-archive-idx={item.index}>
        <ArchiveRow item={item} />
      </div>
    </Fragment>
  ))
}

const messages = new WeakMap<ArchiveItem, SessionMessage>()

/** The entry as a message, the same one each time, so that it is drawn only once. */
function messageOf(item: ArchiveItem): SessionMessage | undefined {
  const { id = `archive-${item.index}`, role, content, ts: createdAt } = item
  if (!content || (role !== 'user' && role !== 'assistant' && role !== 'tool')) return undefined
  const message = messages.get(item) ?? { id, role, content: [...content], createdAt }
  messages.set(item, message)
  return message
}

function ArchiveRow({ item }: { item: ArchiveItem }) {
  const message = messageOf(item)
  return message ? <TranscriptMessage message={message} canEdit={false} /> : <PlainArchiveRow item={item} />
}

function PlainArchiveRow({ item: { role, ts, text } }: { item: ArchiveItem }) {
  const tr = useTr()
  const today = useToday()
  const [isWhole, setIsWhole] = useState(false)
  const isLong = text.length > shownCharacters
  const labels: Record<string, string> = { user: tr('用户'), assistant: tr('助手'), tool: tr('工具') }
  const time = new Date(ts).toLocaleString(undefined, {
    ...dayBefore(ts, today),
    hour: '2-digit',
    minute: '2-digit',
  })
  return (
    <>
      <p className={styles.head}>
        {labels[role] ?? role} · {time}
      </p>
      <pre className={styles.text}>{isLong && !isWhole ? `${text.slice(0, shownCharacters)}…` : text}</pre>
      {isLong && (
        <button type="button" className={styles.toggle} onClick={() => setIsWhole(!isWhole)}>
          {isWhole ? tr('收起') : `${tr('展开全文')} (${text.length.toLocaleString()} ${tr('字')})`}
        </button>
      )}
    </>
  )
}
