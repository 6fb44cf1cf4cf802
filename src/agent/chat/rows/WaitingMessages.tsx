import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { PendingUserMessage } from '../model.ts'
import { QueuedMessages } from './QueuedMessages.tsx'
import { QueueHoldBar } from './QueueHoldBar.tsx'
import { WaitingBubble } from './WaitingBubble.tsx'
import { shownIds, unshown } from './waiting.ts'

/** What the user sent that the transcript doesn't show yet, in the order in which it will be read. */
export function WaitingMessages({ chat }: { chat: ConversationCoordinator }) {
  const messages = useStore(chat.transcript, ({ messages }) => messages)
  const live = useStore(chat.run, ({ live }) => live)
  const all = [useStore(chat.pending).items, useStore(chat.hostQueue).items] as const
  const { pending, queued } = unshown(...all, shownIds({ messages, live }))
  return (
    <>
      {pending.map((message) => (
        <PendingMessage key={message.id} message={message} />
      ))}
      <QueueHoldBar chat={chat} />
      <QueuedMessages chat={chat} onComputer={queued} />
    </>
  )
}

function PendingMessage({ message }: { message: PendingUserMessage }) {
  const tr = useTr()
  const { state, imageRefs, images } = message
  const hasImages = Boolean((imageRefs ?? images)?.length)
  const refused = hasImages ? '电脑暂不支持当前轮图文投递，请更新宿主；图片已保留' : '电脑未接收，请重新发送'
  const receipt = state === 'rejected' ? refused : state === 'unknown' ? '正在确认送达…' : '已送达'
  return (
    <WaitingBubble {...message} imageCount={imageRefs?.length}>
      {tr(receipt)}
    </WaitingBubble>
  )
}
