/*
 * Puts together the line of small facts under a task's text: attachments, queue, batch, date and
 * state. What is derived about the task, such as its legs and status, comes ready-made in display
 * from the caller, so row and facts agree. The number waiting in the queue is read from the people
 * store by the task's id. Each fact is left out when it has nothing to say.
 */
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { peopleOf } from '../../people/People.ts'
import { Pulse } from '../../people/Pulse.tsx'
import type { WorkbenchTask } from '../../records/task.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { attachmentCount } from '../parts/taskText.ts'
import type { TaskDisplay } from '../taskDisplay.ts'
import { taskDateLabel } from '../taskTexts.ts'
import styles from './TaskRow.module.css'

interface Props {
  workbench: Workbench
  task: WorkbenchTask
  display: TaskDisplay
}

/**
 * A status without an entry gets no icon.
 */
const stateIcons: Partial<Record<TaskDisplay['status']['key'], IconName>> = { awaiting: 'hourglass' }

/** What came with a task, who does it, and how it stands. */
export function TaskFacts({ workbench, task, display }: Props) {
  const tr = useWorkbenchTr()
  const today = useToday()
  const queued = useStore(peopleOf(workbench), (view) => view.focus.queuedCounts.get(task.id) ?? 0)
  const { activeFollowups = 0, assignee, attachments, createdAt, done } = task
  const { isMulti, legs, liveAiSavers, member, status } = display
  const openLegs = legs.filter((leg) => !leg.done)
  // The batch of the task's own work goes first, then that of the first unfinished leg which has
  // one; finished legs aren't asked. A batch of a single task is found here too, but gets no tag
  // below.
  const batch = task.work?.batch ?? openLegs.find(({ work }) => work?.batch)?.work?.batch
  // False for an unfinished task, which then shows no date. The day is that of creation, put
  // relative to today by taskDateLabel.
  const day = done && taskDateLabel(createdAt, today, tr)
  const icon = stateIcons[status.key]
  // An AI still saving keeps the pulse going even if the status is no longer running.
  const isLive = status.key === 'running' || liveAiSavers.length > 0
  // Entries that don't apply are falsy and filtered out before joining, so no stray separators
  // appear. A finished task of one member with 2 open follow-ups gives three parts: name, status
  // and the 2 follow-ups. With several assignees the name is dropped, and an assignee who can't be
  // found gets a general word instead.
  const words = [
    !isMulti && assignee && (member?.name ?? tr('成员')),
    status.label,
    done && activeFollowups > 0 && fillPlaceholders(tr('{n} 项批注待办'), { n: activeFollowups }),
  ]
  return (
    <span className={styles.facts}>
      {attachments.length > 0 && (
        <span role="img" aria-label={attachmentCount(attachments, tr)}>
          <Icon name={attachments.every(({ kind }) => kind === 'image') ? 'image' : 'paperclip'} size={14} />
          {attachments.length}
        </span>
      )}
      {queued > 0 && <Tag tone="warn">{`${tr('排队中', 'Queued')} ${queued}`}</Tag>}
      {batch && batch.total > 1 && (
        <Tag title={batch.note && fillPlaceholders(tr('批量说明: {note}'), { note: batch.note })}>
          {fillPlaceholders(tr('批次 {index}/{total}'), { index: batch.index, total: batch.total })}
        </Tag>
      )}
      {day && <span>{day}</span>}
      <span className={styles.state} data-live={isLive || undefined}>
        {isLive && <Pulse />}
        {icon && <Icon name={icon} size={14} />}
        {words.filter(Boolean).join(' · ')}
      </span>
    </span>
  )
}
