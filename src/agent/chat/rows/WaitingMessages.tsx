import { useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { PendingUserMessage } from '../model.ts'
import { useStore } from '../useStore.ts'
import { QueuedAction, WaitingBubble } from './WaitingBubble.tsx'
import { WaitingEditor } from './WaitingEditor.tsx'
import styles from './WaitingMessages.module.css'
import { queueHold, shownIds, typedText, unshown } from './waiting.ts'

/** What the user sent that the transcript doesn't show yet, in the order in which it will be read. */
export function WaitingMessages({ chat }: { chat: ConversationCoordinator }) {
  const { items: pending } = useStore(chat.pending)
  const { items: queued } = useStore(chat.hostQueue)
  const messages = useStore(chat.transcript, ({ messages }) => messages)
  const live = useStore(chat.run, ({ live }) => live)
  if (pending.length + queued.length === 0) {
    return (
      <>
        <QueueHoldBar chat={chat} />
        <QueuedRows chat={chat} hostIds={[]} />
      </>
    )
  }
  const unseen = unshown(pending, queued, shownIds({ messages, live }))
  return (
    <>
      {unseen.pending.map((message) => (
        <PendingRow key={message.id} message={message} />
      ))}
      <QueueHoldBar chat={chat} />
      <QueuedRows chat={chat} hostIds={unseen.queued.map(({ id }) => id)} />
    </>
  )
}

function PendingRow({ message }: { message: PendingUserMessage }) {
  const tr = useTr()
  const { text, state, imageRefs, images = [] } = message
  const imageCount = imageRefs?.length ?? images.length
  const refused = imageCount ? '电脑暂不支持当前轮图文投递，请更新宿主；图片已保留' : '电脑未接收，请重新发送'
  const receipt = state === 'rejected' ? refused : state === 'unknown' ? '正在确认送达…' : '已送达'
  return (
    <WaitingBubble text={text} imageCount={imageCount}>
      {tr(receipt)}
    </WaitingBubble>
  )
}

function QueueHoldBar({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const running = useStore(chat.run, ({ running }) => running)
  const runNotice = useStore(chat.notices, ({ run }) => run)
  const lastMessage = useStore(chat.transcript, ({ messages }) => messages.at(-1))
  const { held: localHeld, entries } = useStore(chat.localQueue)
  const { items, drain: host } = useStore(chat.hostQueue)
  const hold = queueHold({
    running,
    runNotice,
    lastMessage,
    localHeld,
    localCount: entries.length,
    hostCount: items.length,
    host,
  })
  if (!hold) return null
  const { heldWakes, reason } = hold
  return (
    <div className={styles.hold}>
      <p>
        {tr('已暂停排队')}
        {heldWakes && ` · ${fillPlaceholders(tr('{n} 条后台通知在等'), { n: heldWakes })}`}
        {' · '}
        <QueuedAction onPress={() => void chat.resumeQueue()}>{tr('继续')}</QueuedAction>
      </p>
      {reason && <p>{fillPlaceholders(tr('上一轮出错：{reason}'), { reason })}</p>}
    </div>
  )
}

interface Edited {
  id: string
  isHost: boolean
  draft: string
}

/** Messages that wait for their turn: first those on the computer, then those on this phone. */
function QueuedRows({ chat, hostIds }: { chat: ConversationCoordinator; hostIds: readonly string[] }) {
  const tr = useTr()
  const [edited, setEdited] = useState<Edited>()
  const { items } = useStore(chat.hostQueue)
  const { entries } = useStore(chat.localQueue)
  const rows = [
    ...items
      .filter(({ id }) => hostIds.includes(id))
      .map(({ id, text, imageCount, deliveryWorld }) => ({
        id,
        text,
        imageCount,
        isHost: true,
        isDelivered: deliveryWorld !== undefined,
        isVoice: false,
      })),
    ...entries.map(({ id, text, images, audio }) => ({
      id,
      text,
      imageCount: images.length,
      isHost: false,
      isDelivered: false,
      isVoice: audio !== undefined,
    })),
  ]
  return rows.map(({ id, text, imageCount, isHost, isDelivered, isVoice }) => {
    if (edited?.id === id && edited.isHost === isHost) {
      return (
        <WaitingEditor
          key={id}
          text={text}
          draft={edited.draft}
          imageCount={imageCount}
          onDraft={(draft) => setEdited({ ...edited, draft })}
          onCancel={() => setEdited(undefined)}
          onSave={() => {
            setEdited(undefined)
            void chat.saveQueuedEdit(edited)
          }}
        />
      )
    }
    if (isDelivered) {
      return (
        <WaitingBubble key={id} text={text} imageCount={imageCount}>
          {tr('已送达')}
        </WaitingBubble>
      )
    }
    const cancel = () => (isHost ? void chat.cancelHostQueued(id) : chat.cancelLocalQueued(id))
    const promote = () => void (isHost ? chat.promoteHostQueued(id) : chat.runQueuedNow(id))
    return (
      <WaitingBubble key={id} text={text} imageCount={imageCount} queued>
        {tr('排队中')}
        {!isVoice && (
          <QueuedAction onPress={() => setEdited({ id, isHost, draft: typedText(text) })}>
            {tr('编辑')}
          </QueuedAction>
        )}
        <QueuedAction onPress={cancel}>{tr('取消')}</QueuedAction>
        <QueuedAction title={tr('插队:停止当前运行,这条立即上屏')} onPress={promote}>
          {tr('停止并优先处理')}
        </QueuedAction>
      </WaitingBubble>
    )
  })
}
