import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { leavesByItself } from '../sending/LocalQueue.ts'
import { WaitingAction } from './WaitingBubble.tsx'
import styles from './WaitingMessages.module.css'
import { queueHold } from './waiting.ts'

/** Says that nothing goes on by itself, and lets it. */
export function QueueHoldBar({ chat }: { chat: ConversationCoordinator }) {
  const tr = useTr()
  const { held: localHeld, entries } = useStore(chat.localQueue)
  const { items, drain: host } = useStore(chat.hostQueue)
  const hold = queueHold({
    running: useStore(chat.run, ({ running }) => running),
    runNotice: useStore(chat.notices, ({ run, isPassing }) => (isPassing ? undefined : run)),
    lastMessage: useStore(chat.transcript, ({ messages }) => messages.at(-1)),
    localHeld,
    localCount: entries.filter(leavesByItself).length,
    hostCount: items.length,
    host,
  })
  if (!hold) return null
  const { heldWakes, reason } = hold
  const isQueued = entries.length + items.length > 0 || heldWakes
  return (
    <div ref={isQueued ? tellNews : undefined} className={styles.hold}>
      {isQueued && tr('已暂停排队')}
      {heldWakes && ` · ${fillPlaceholders(tr('{n} 条后台通知在等'), { n: heldWakes })}`}
      {isQueued && ' · '}
      <WaitingAction onPress={() => void chat.resumeQueue()}>{tr('继续')}</WaitingAction>
      {reason && <p>{fillPlaceholders(tr('上一轮出错：{reason}'), { reason })}</p>}
    </div>
  )
}
