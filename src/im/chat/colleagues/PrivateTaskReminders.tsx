/*
 * Shows in a private chat what the AI is busy with, and a reminder for each message whose outcome
 * is unknown. The conversation decides which run is read; its store feeds both the status texts
 * and the reminders. A reminder can jump to its message, or call the run to withdraw or dismiss
 * the task after the user has confirmed. Since confirming and calling both take time, the visit is
 * checked again after each wait.
 */
import { useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { formatChatTime } from '#shared/im/chatTimes.ts'
import { Button } from '#ui/kit/Button.tsx'
import { LiveDots } from '#ui/kit/Dot.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import type { PrivateRun, PrivateRunView } from '../../data/live/tasks/PrivateRun.ts'
import type { UnknownTask } from '../../data/live/tasks/serviceStatus.ts'
import { useIm } from '../../Im.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import styles from './strips.module.css'

/** What goes on behind a private chat with an AI, and messages of which nobody knows what became. */
export function PrivateTaskReminders() {
  const conv = useConv()
  const { assistantHostId, colleagueId } = useConversation() ?? {}
  const { privateRuns } = useIm().messaging
  // A colleague id goes before a host id if a conversation has both.
  if (colleagueId) return <Reminders run={privateRuns.of(conv, { colleagueId })} />
  return assistantHostId ? <Reminders run={privateRuns.of(conv, { host: assistantHostId })} /> : null
}

function Reminders({ run }: { run: PrivateRun }) {
  const view = useStore(run)
  const tasks = view.activity?.unknownTasks ?? []
  const parts = usePrivateBusyTexts(view)
  // Without this an empty box would stand in the chat while nothing goes on.
  if (parts.length === 0 && tasks.length === 0) return null
  return (
    <div className={styles.reminders}>
      {parts.length > 0 && (
        <div role="status" className={styles.activity}>
          {parts}
        </div>
      )}
      {tasks.map((task) => (
        <Reminder key={task.id} run={run} task={task} />
      ))}
    </div>
  )
}

function usePrivateBusyTexts({ activity, hasFailed }: PrivateRunView) {
  const tr = useTr()
  // Nothing has been read and nothing has failed yet, so it is too early to speak of a lost
  // connection.
  if (!activity && !hasFailed) return []
  const { pending = 0, service } = activity ?? {}
  const { backgroundCount = 0, inProgress } = service ?? {}
  // A missing `service` means the state can't be read, even if there is an activity. The final
  // filter drops the false entries: the caller counts the parts, and one false left in would draw
  // an empty status line.
  return [
    !service && <span key="away">{tr('暂时无法读取运行状态，正在重连')}</span>,
    inProgress && <LiveDots key="dots" label={tr('正在处理')} />,
    inProgress && <span key="busy">{tr('正在处理')}</span>,
    backgroundCount > 0 && (
      <span key="background">{fillPlaceholders(tr('后台任务 {n} 个'), { n: backgroundCount })}</span>
    ),
    pending > 0 && (
      <span key="pending">
        {tr('等待处理')} {pending}
      </span>
    ),
  ].filter(Boolean)
}

/**
 * The keys are also the names of the methods that `Reminder` calls on the run, so they have to be
 * renamed together.
 */
const steps = {
  withdraw: {
    button: '撤下待处理部分',
    message:
      '将请求原电脑撤下这条尚在队列中的消息，离线时需等电脑上线确认。已执行的操作不会撤销，历史结果仍未知，不会重新执行。',
    failure: '撤下请求未确认，请稍后重试',
  },
  dismiss: {
    button: '已核对，隐藏提醒',
    message:
      '仅隐藏这条待核对提醒；不会停止或重试任务，也不会解除该任务对同事迁移的限制。请先核对任务及其可能的操作。',
    failure: '未能隐藏提醒，请稍后重试',
  },
}

function Reminder({ run, task }: { run: PrivateRun; task: UnknownTask }) {
  const tr = useTr()
  const today = useToday()
  const visit = useVisit()
  const confirm = useConfirm()
  // Holds which step is under way: its button shows as busy, and both are disabled meanwhile.
  const [busy, setBusy] = useState<keyof typeof steps>()
  // Once there is a `withdrawal`, the button for it goes, even if `canWithdraw` still holds.
  const { at, canResolve, canWithdraw, id, seqs, withdrawal } = task
  // The first message stands for the task; without one the words are plain text and lead nowhere.
  const [seq] = seqs
  const resolve = async (step: keyof typeof steps) => {
    const { button, failure, message } = steps[step]
    const isMeant = await confirm({ message: tr(message), confirmText: tr(button) })
    // The user may have left the chat while the question stood open; then nothing is sent.
    if (!isMeant || !visit.isOpen()) return
    setBusy(step)
    const outcome = await run[step](id)
    setBusy(undefined)
    // The run answers with a text to show; null or undefined means failure and brings the step's
    // own message.
    if (visit.isOpen()) visit.messaging.notice.showImNotice(tr(outcome ?? failure))
  }
  const resolveButton = (step: keyof typeof steps) => (
    <Button
      size="small"
      busy={busy === step}
      disabled={busy !== undefined}
      onClick={() => void resolve(step)}
    >
      {tr(steps[step].button)}
    </Button>
  )
  const words = `${formatChatTime(at, false, today)} · ${tr('这条消息的处理结果未知')}`
  return (
    <div ref={tellNews} className={styles.reminder}>
      {seq ? (
        <button type="button" className={styles.jump} onClick={() => void visit.jumpToMessage(seq)}>
          {words}
        </button>
      ) : (
        <span>{words}</span>
      )}
      {canWithdraw && !withdrawal && resolveButton('withdraw')}
      {canResolve && resolveButton('dismiss')}
    </div>
  )
}
