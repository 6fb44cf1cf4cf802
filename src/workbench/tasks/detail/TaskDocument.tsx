import { type Ref, useState } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { CommentAttachment } from '../../discussion/CommentAttachment.tsx'
import { completionOf } from '../../discussion/KeptNotes.ts'
import { WordsLeft } from '../../discussion/WordsLeft.tsx'
import { findRosterMember } from '../../people/mentionIdentity.ts'
import { ParticipantAvatar } from '../../people/ParticipantAvatar.tsx'
import { peopleOf } from '../../people/People.ts'
import { Pulse } from '../../people/Pulse.tsx'
import { RolePill } from '../../people/RolePill.tsx'
import type { WorkbenchTask } from '../../records/task.ts'
import page from '../../results/detail/ResultDetail.module.css'
import { redactUrls } from '../../texts/redactUrls.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { DeliveredResults } from '../parts/DeliveredResults.tsx'
import { FoldableTaskTitle } from '../parts/FoldableTaskTitle.tsx'
import { ParallelStrip } from '../parts/ParallelStrip.tsx'
import type { TaskDisplay } from '../taskDisplay.ts'
import { taskLegs } from '../taskLegs.ts'
import { CompletionForm } from './CompletionForm.tsx'
import { TaskActions } from './TaskActions.tsx'
import styles from './TaskDocument.module.css'

interface Props {
  ref: Ref<HTMLDivElement>
  workbench: Workbench
  task: WorkbenchTask
  display: TaskDisplay
  /** How much is said about it. */
  count: number
  onDiscussion: () => void
}

/** What is to be done, by whom, and what has come of it. */
export function TaskDocument(props: Props) {
  const { count, display, onDiscussion, ref, task, workbench } = props
  const tr = useWorkbenchTr()
  const isWide = useWideLayout()
  const [isExpanded, setIsExpanded] = useState(false)
  const legs = taskLegs(task)
  const batch = task.work?.batch ?? legs.find(({ done, work }) => !done && work?.batch)?.work?.batch
  const maxLines = (isWide ? 8 : 5) - (count > 0 ? (isWide ? 3 : 2) : 0)
  return (
    <div ref={ref} className={`${page.document} ${styles.document}`}>
      <div>
        <FoldableTaskTitle
          text={redactUrls(task.text).trim() || tr('图片任务')}
          maxLines={maxLines}
          expanded={isExpanded}
          onToggle={() => setIsExpanded(!isExpanded)}
          trailingAction={
            count > 0 && (
              <Button size="small" onClick={onDiscussion}>
                {fillPlaceholders(tr('直达讨论 ({n})'), { n: count })}
              </Button>
            )
          }
        />
      </div>
      {batch && batch.total > 1 && (
        <div className={styles.batch}>
          <Tag>{fillPlaceholders(tr('批量委派 · 第 {index}/{total} 项'), { ...batch })}</Tag>
          {batch.note && <p>{redactUrls(batch.note)}</p>}
        </div>
      )}
      {display.isMulti ? (
        <ParallelStrip workbench={workbench} task={task} canRetry />
      ) : (
        <Assignee workbench={workbench} task={task} display={display} />
      )}
      {task.attachments.map((file) => (
        <CommentAttachment
          key={file.fileId}
          workbench={workbench}
          cardId={task.id}
          commentId={task.id}
          file={file}
        />
      ))}
      <DeliveredResults workbench={workbench} task={task} />
      <Delivery task={task} display={display} />
      {display.selfHumanLeg && <CompletionForm workbench={workbench} task={task} />}
      {display.isOthers && <WordsLeft workbench={workbench} id={completionOf(task.id)} />}
      <TaskActions workbench={workbench} task={task} />
    </div>
  )
}

function Assignee({ workbench, task, display }: Pick<Props, 'display' | 'task' | 'workbench'>) {
  const tr = useWorkbenchTr()
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const assignee = task.assignee ?? taskLegs(task)[0]?.assignee
  if (!assignee) return null
  const { liveAiSavers, status } = display
  const isLive = liveAiSavers.length > 0
  return (
    <div className={styles.fact}>
      {tr('当前执行')}
      <span className={styles.assignee} data-state={status.key} data-live={isLive || undefined}>
        <ParticipantAvatar workbench={workbench} participant={assignee} members={members} size="xs" />
        <span className={styles.name}>{findRosterMember(members, assignee)?.name ?? tr('成员')}</span>
        <RolePill kind={assignee.kind} />
        {!task.done && (
          <small>
            {(isLive || status.key === 'running') && <Pulse />}
            {status.label}
          </small>
        )}
      </span>
    </div>
  )
}

/** Where a result was wanted and there is none yet. */
function Delivery({ task, display }: Pick<Props, 'display' | 'task'>) {
  const tr = useWorkbenchTr()
  const { deliverables, done, expectedDeliverable, work } = task
  if (!expectedDeliverable || deliverables.length > 0) return null
  const hasFailed = work?.state === 'failed' || display.anyFailedLeg
  const text = done ? '暂无可查看的关联成果' : hasFailed ? '成果未交付，可重新指派。' : '等待交付成果'
  return (
    <p className={styles.fact}>
      <Icon name={hasFailed && !done ? 'warn' : 'hourglass'} size={16} full />
      {tr(text)}
    </p>
  )
}
