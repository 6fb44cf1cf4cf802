import { useSyncExternalStore } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { PendingUserMessage } from '../model.ts'
import { QueuedMessages } from './QueuedMessages.tsx'
import { QueueHoldBar } from './QueueHoldBar.tsx'
import { WaitingAction, WaitingBubble } from './WaitingBubble.tsx'
import { shownIds, unshown } from './waiting.ts'

/** What the user sent that the transcript doesn't show yet, in the order in which it will be read. */
export function WaitingMessages({ chat }: { chat: ConversationCoordinator }) {
  const messages = useStore(chat.transcript, ({ messages }) => messages)
  const { live, running } = useStore(chat.run)
  const { held } = useStore(chat.localQueue)
  const queue = useStore(chat.hostQueue)
  const sent = useStore(chat.pending).items
  const isHeld = !running && (held || queue.drain?.drainPaused === true)
  const { pending, queued } = unshown(sent, queue, shownIds({ messages, live }), isHeld)
  const { drafts } = useStore(chat.edits)
  const isRewritten = ({ id }: PendingUserMessage) => drafts.has(id)
  const rowsOf = (isLeaving: boolean) =>
    pending
      .filter((message) => !isRewritten(message) && (message.state === 'unknown') === isLeaving)
      .map((message) => <PendingInsertRow key={message.id} chat={chat} message={message} />)
  return (
    <>
      {rowsOf(false)}
      <QueueHoldBar chat={chat} />
      <QueuedMessages
        chat={chat}
        onComputer={queued}
        leaving={rowsOf(true)}
        sent={sent}
        rewritten={pending.filter(isRewritten)}
      />
    </>
  )
}

const waitsFor = {
  away: '电脑上线后，打开本应用即送达',
  'no link': '联网后，打开本应用即送达',
  there: '正在确认送达…',
} as const

function PendingInsertRow({ chat, message }: { chat: ConversationCoordinator; message: PendingUserMessage }) {
  const tr = useTr()
  const { binding } = chat
  const reach = useSyncExternalStore(binding.ctl.changes.subscribe, () => binding.reach)
  const { id, state, imageRefs, images, reason, wasTried } = message
  const hasImages = Boolean((imageRefs ?? images)?.length)
  const refused =
    hasImages && !reason ? '电脑暂不支持当前轮图文投递，请更新宿主；图片已保留' : '电脑未接收，请重新发送'
  const receipt = state === 'rejected' ? refused : state === 'unknown' ? waitsFor[reach] : '已送达'
  const canTakeBack = state === 'rejected' || (state === 'unknown' && !wasTried && reach !== 'there')
  return (
    <WaitingBubble {...message} imageCount={imageRefs?.length}>
      {tr(receipt)}
      {reason && ` · ${tr(reason)}`}
      {canTakeBack && <WaitingAction onPress={() => chat.takeBack(id)}>{tr('取消')}</WaitingAction>}
    </WaitingBubble>
  )
}
