/*
 * Sums up in one line who is at work in a group: how many, and one of them by name with the time
 * taken. `AgentBusyStrip` decides whether the line belongs there, and `BusyLine` works it out from
 * the tasks and a clock. With several at work, the names take turns.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { formatShortDuration } from '#shared/im/chatTimes.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import { counted } from '#shared/text/translate.ts'
import { LiveDots } from '#ui/kit/Dot.tsx'
import { prefersReducedMotion } from '#ui/motion.ts'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import type { TasksView } from '../../data/live/tasks/AgentTasks.ts'
import { agentWorkingSummary, withoutBackgroundWork } from '../../data/live/tasks/agentWorkingSummary.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import styles from './strips.module.css'

/**
 * How long one name stands before the next takes its turn.
 */
const turnMs = 4000

/** Who is at work in a group whose task cards are hidden. */
export function AgentBusyStrip() {
  const conv = useConv()
  const { taskCards, tasks } = useIm().messaging
  const view = useStore(tasks.of(conv))
  const isHidden = useStore(taskCards, () => taskCards.isAgentCardsHidden(conv))
  return isGroupChat(conv) && isHidden ? <BusyLine {...view} /> : null
}

export function BusyLine({ fetchedAt, tasks }: TasksView) {
  const tr = useTr()
  const [turn, setTurn] = useState(0)
  const texts = { queued: tr('排队中'), working: tr('正在处理') }
  // Background work is left out before anything is counted, so it neither shows the line nor keeps
  // the clock going.
  const quiet = withoutBackgroundWork(tasks)
  // Whether anybody is busy must be known before the clock is asked for, so this first summary
  // uses the time of fetching in place of now.
  const isBusy = agentWorkingSummary(quiet, fetchedAt, fetchedAt, texts) !== undefined
  const now = useNow(1000, isBusy)
  const summary = agentWorkingSummary(quiet, fetchedAt, now, texts)
  // A single entry has nothing to turn to, and whoever prefers reduced motion keeps seeing the
  // first one.
  const isTurning = (summary?.entries.length ?? 0) > 1 && !prefersReducedMotion()
  useEffect(() => {
    if (isTurning) return systemClock.every(turnMs, () => setTurn((before) => before + 1))
  }, [isTurning])
  if (!summary) return null
  const { count, entries } = summary
  // `turn` only grows, and the remainder keeps it within the list even when that gets shorter:
  // turn 4 shows index 1 of three entries, but index 0 of two.
  const { key, label, name, tookMs } = entries[isTurning ? turn % entries.length : 0]!
  return (
    <div role="status" className={styles.busy}>
      <LiveDots label={texts.working} />
      <span className={styles.count}>{counted(count, tr('位同事在处理'))} ·</span>
      <span
        key={`${key} ${turn}`}
        className={styles.entry}
        data-turns={turn > 0 || undefined}
        aria-live={isTurning ? 'off' : undefined}
      >
        <b>{name}</b> {tr(label)}
      </span>
      {tookMs !== undefined && (
        <span className={styles.took} aria-live="off">
          {formatShortDuration(tookMs, tr)}
        </span>
      )}
    </div>
  )
}
