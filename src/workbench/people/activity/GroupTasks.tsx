/*
 * Draws the group tasks of a colleague, as a foldable bar and as a list with one row per task. The
 * bar keeps only whether it is open; the foremost task, the count and the content come from its
 * caller. A row shows the task's status, the steps it has been through and the states of its
 * subtasks, all worded by workStatusLabel.
 */
import { type ReactNode, useState } from 'react'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { ActivityGroupTask } from '../../records/activity.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { ActivityPill } from './ActivityCard.tsx'
import styles from './ActivityDetails.module.css'
import { isLive, workStatusLabel } from './workStatus.ts'

interface BarProps {
  focusTask: ActivityGroupTask | undefined
  /**
   * The folded bar shows one less than this, because its title already stands for one: 3 gives
   * "+2", while 1 and 0 give no mark.
   */
  count: number
  children: ReactNode
}

/** Holds what a colleague has under way beside the stream; folded, it names the foremost. */
export function WorkBar({ focusTask, count, children }: BarProps) {
  const tr = useWorkbenchTr()
  // The content is mounted only while the bar is open, so state held inside it is lost on folding.
  const [isOpen, setIsOpen] = useState(false)
  // An empty label counts as none, so such a task leaves the general title with the count, though
  // its pill still shows.
  const title = isOpen
    ? fillPlaceholders(tr('本群任务（{n}）'), { n: count })
    : focusTask?.label || fillPlaceholders(tr('本群任务与后台 ({n})'), { n: count })
  return (
    <>
      <button type="button" className={styles.bar} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
        <span className={styles.title}>{title}</span>
        {!isOpen && focusTask && (
          <ActivityPill status={focusTask.status} text={workStatusLabel(focusTask.status, tr)} />
        )}
        {!isOpen && count > 1 && <small>+{count - 1}</small>}
      </button>
      {isOpen && children}
    </>
  )
}

export function GroupTasks({ tasks }: { tasks: readonly ActivityGroupTask[] }) {
  const tr = useWorkbenchTr()
  return (
    <section className={styles.section}>
      <h4>{tr('本群任务')}</h4>
      {tasks.length === 0 && <p>{tr('当前没有可显示的群任务')}</p>}
      <ul>
        {tasks.map((task) => (
          <ActivityTaskRow key={task.id} task={task} />
        ))}
      </ul>
    </section>
  )
}

function ActivityTaskRow({ task }: { task: ActivityGroupTask }) {
  const tr = useWorkbenchTr()
  // The children here are bare states without names, so they are numbered by their place, from 1.
  const { children, kind, label, status } = task
  // Translated once for two uses: the single spans, and the joined label, such as "Read → Edit",
  // that assistive technology reads for the whole strip. Only the last step of a live task is
  // marked as current; with three steps that is index 2, and once the task is no longer live none
  // is marked.
  const steps = task.steps.map((step) => workStatusLabel(step, tr))
  return (
    <li className={styles.task}>
      <div className={styles.head}>
        <b>{label || tr(kind === 'workbench' ? '工作台任务' : '群任务')}</b>
        <ActivityPill status={status} text={workStatusLabel(status, tr)} />
      </div>
      {steps.length > 0 && (
        <div className={styles.steps} role="img" aria-label={steps.join(' → ')}>
          {steps.map((step, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: these are known by their place
            <span key={at} data-current={(isLive(task) && at === steps.length - 1) || undefined}>
              {step}
            </span>
          ))}
        </div>
      )}
      {children.map((state, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: these are known by their place
        <div key={at} className={styles.part}>
          {fillPlaceholders(tr('子任务 {n}'), { n: at + 1 })}
          <ActivityPill status={state} text={workStatusLabel(state, tr)} />
        </div>
      ))}
    </li>
  )
}
