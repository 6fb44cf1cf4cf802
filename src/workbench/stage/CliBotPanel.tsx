/*
 * Shows what a CLI bot tells of its work: a headline, a row of facts, a phase bar and a short
 * trail of earlier labels. The headline text is worked out once and feeds both the working line
 * and the trail, so the two agree. With no activity yet the panel still renders, with a fallback
 * label and the phase that an absent one maps to. The trail is kept in component state alone, so
 * it starts afresh on each mount.
 */
import { useState } from 'react'
import { fillPlaceholders } from '#i18n/locale.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { formatClockTime } from '../people/activity/activityTexts.ts'
import { PhaseBar } from '../people/activity/PhaseBar.tsx'
import { WorkingNow } from '../people/activity/WorkingNow.tsx'
import type { BotActivity } from '../records/activity.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import styles from './CliBotPanel.module.css'
import { cliBotPhaseAt, cliBotPhases, cliEngineLabel, type TrailEntry, withLabel } from './cliBot.ts'

interface Props {
  /** Nothing while the bot has told nothing. */
  activity: BotActivity | undefined
  queuedCount: number
}

/** What a bot says of its work: less than a colleague. */
export function CliBotPanel({ activity, queuedCount }: Props) {
  const tr = useWorkbenchTr()
  // Passing the function itself makes React call it on mount only, so later renders keep the same
  // moment.
  const [firstSeenAt] = useState(Date.now)
  // Uses || rather than ??, so a label of nothing but spaces also falls back.
  const label = activity?.label.trim() || tr('正在执行中…')
  const { effort, engine, phase, startedAt, subagents = 0 } = activity ?? {}
  // The card and the bot each report a queue; the larger counts, so 2 and 3 show 3, not 5.
  const queued = Math.max(queuedCount, activity?.queuedCount ?? 0)
  return (
    <section className={styles.panel}>
      <WorkingNow headline={label} toldAt={startedAt || undefined} firstSeenAt={firstSeenAt} />
      {(engine || subagents > 0 || queued > 0) && (
        <div className={styles.facts}>
          {engine && <Tag>{[cliEngineLabel(engine), effort].filter(Boolean).join(' · ')}</Tag>}
          {subagents > 0 && <Tag>{fillPlaceholders(tr('子代理 {n}'), { n: subagents })}</Tag>}
          {queued > 0 && <Tag tone="warn">{fillPlaceholders(tr('排队中 {n}'), { n: queued })}</Tag>}
        </div>
      )}
      <PhaseBar
        label={tr('执行阶段')}
        phases={cliBotPhases.map(([, name]) => tr(name))}
        current={cliBotPhaseAt(phase)}
      />
      <Trail label={label} />
      <p className={styles.note}>{tr('外部 CLI 仅回报阶段状态，完成后结果自动回帖至讨论区')}</p>
    </section>
  )
}

function Trail({ label }: { label: string }) {
  const tr = useWorkbenchTr()
  const [trail, setTrail] = useState<readonly TrailEntry[]>([])
  const now = withLabel(trail, { at: Date.now(), label })
  // Setting state while rendering is sound here because withLabel returns the very same array when
  // the label hasn't changed, which ends the repeat. Labels A, A, B leave two entries, and a fifth
  // entry pushes out the oldest. Returning a fresh array each time would loop for ever.
  if (now !== trail) setTrail(now)
  return (
    <div className={styles.trail}>
      <span aria-hidden="true">{tr('阶段轨迹：')}</span>
      <ol aria-label={tr('阶段轨迹')}>
        {now.map((entry) => (
          <li key={entry.at}>{`${formatClockTime(entry.at)} ${entry.label}`}</li>
        ))}
      </ol>
    </div>
  )
}
