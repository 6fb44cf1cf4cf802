import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { announce } from '#ui/announce.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { PendingUserMessage } from '../model.ts'
import { useReach } from '../useReach.ts'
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
  useUndeliveredTold(chat, pending.at(-1))
  const isLeaving = ({ id, state }: PendingUserMessage) => state === 'unknown' || drafts.has(id)
  const row = (message: PendingUserMessage) => (
    <PendingInsertRow key={message.id} chat={chat} message={message} />
  )
  return (
    <>
      {pending.filter((message) => !isLeaving(message)).map(row)}
      <QueueHoldBar chat={chat} />
      <QueuedMessages
        chat={chat}
        onComputer={queued}
        leaving={pending.filter(isLeaving)}
        leavingRow={row}
        sent={sent}
      />
    </>
  )
}

const waitsFor = {
  away: '电脑上线后，打开本应用即送达',
  'no link': '联网后，打开本应用即送达',
  there: '正在确认送达…',
} as const

function receiptOf({ state, imageRefs, images, reason }: PendingUserMessage, reach: HostReach) {
  if (state === 'unknown') return waitsFor[reach]
  if (state !== 'rejected') return '已送达'
  const hasImages = Boolean((imageRefs ?? images)?.length)
  return hasImages && !reason
    ? '电脑暂不支持当前轮图文投递，请更新宿主；图片已保留'
    : '电脑未接收，请重新发送'
}

/** Whoever doesn't see the receipt would wait for an answer in vain. */
function useUndeliveredTold(chat: ConversationCoordinator, last: PendingUserMessage | undefined) {
  const tr = useTr()
  const reach = useReach(chat)
  const isStuck = last?.state === 'rejected' || (last?.state === 'unknown' && reach !== 'there')
  const receipt = last && isStuck ? tr(receiptOf(last, reach)) : undefined
  useEffect(() => {
    if (receipt) announce(receipt)
  }, [last?.id, receipt])
}

function PendingInsertRow({ chat, message }: { chat: ConversationCoordinator; message: PendingUserMessage }) {
  const tr = useTr()
  const reach = useReach(chat)
  const { id, state, imageRefs, reason, wasTried } = message
  const canTakeBack = state === 'rejected' || (state === 'unknown' && !wasTried && reach !== 'there')
  return (
    <WaitingBubble {...message} imageCount={imageRefs?.length}>
      {tr(receiptOf(message, reach))}
      {reason && ` · ${tr(reason)}`}
      {canTakeBack && <WaitingAction onPress={() => chat.takeBack(id)}>{tr('取消')}</WaitingAction>}
    </WaitingBubble>
  )
}
