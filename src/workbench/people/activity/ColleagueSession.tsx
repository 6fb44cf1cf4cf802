/*
 * Lists the work of a colleague's session: jobs, background processes, subagents and, where no
 * stream is shown, the recent tool calls. BackgroundWork and ColleagueSession are the two ways in;
 * they share the cards and rows below, so both name a state alike. Everything is drawn from the
 * activity that is passed in, and no component here holds state of its own. Status words are
 * translated for the reader, while the raw word goes on to the cards and pills.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import type {
  ActivityGroupTask,
  ActivityJob,
  ColleagueSessionActivity,
  LabelledStatus,
  WorkbenchActivity,
} from '../../records/activity.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import { Pulse } from '../Pulse.tsx'
import { ActivityCard, ActivityPill } from './ActivityCard.tsx'
import styles from './ActivityDetails.module.css'
import { workStatusLabel } from './workStatus.ts'

interface Work {
  /**
   * Required here, so whoever renders BackgroundWork must already know that the session could be
   * read. ColleagueSession takes the whole activity and deals with a missing body itself.
   */
  body: ColleagueSessionActivity
  tasks: readonly ActivityGroupTask[]
}

/** What goes on beside a session whose stream is shown. */
export function BackgroundWork({ body: { children, jobs, processes }, tasks }: Work) {
  const tr = useWorkbenchTr()
  return (
    <section className={styles.section}>
      <h4>{tr('后台任务', 'Background work')}</h4>
      <ul>
        {jobs.map((job, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a session tells of these without ids
          <JobCard key={at} job={job} tasks={tasks} />
        ))}
        <Processes processes={processes} />
        <Subagents subagents={children} />
      </ul>
    </section>
  )
}

/** A colleague's own session where it has no stream. */
export function ColleagueSession({ activity: { body, tasks } }: { activity: WorkbenchActivity }) {
  const tr = useWorkbenchTr()
  // Without a body there is nothing to count, so the section says that the details can't be read
  // instead of claiming that no work is under way.
  if (!body)
    return (
      <section className={styles.section}>
        <h4>{tr('同事本体')}</h4>
        <p>{tr('暂时无法读取本体明细')}</p>
      </section>
    )
  // An unreadable process state is told apart from an empty process list: servicesUnreadable alone
  // is enough for the heading to appear, followed by a note in place of, or after, the processes.
  const { children, inProgress, jobs, processes, servicesUnreadable, tools } = body
  return (
    <section className={styles.section}>
      <h4>{tr('同事本体')}</h4>
      {inProgress && (
        <p className={styles.running}>
          <Pulse />
          {tr('本体正在执行')}
        </p>
      )}
      {jobs.length + processes.length + children.length === 0 && <p>{tr('当前没有可显示的后台任务')}</p>}
      <ul>
        {jobs.map((job, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a session tells of these without ids
          <JobCard key={at} job={job} tasks={tasks} withMembers />
        ))}
      </ul>
      {(processes.length > 0 || servicesUnreadable) && <h5>{tr('后台进程')}</h5>}
      <ul>
        <Processes processes={processes} />
      </ul>
      {servicesUnreadable && <p>{tr('暂时无法读取进程状态')}</p>}
      {children.length > 0 && <h5>{tr('子代理')}</h5>}
      <ul>
        <Subagents subagents={children} />
      </ul>
      {tools.length > 0 && (
        <>
          <h5>{tr('最近的工具调用')}</h5>
          <ol className={styles.tools}>
            {tools.map((tool, at) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a session tells of these without ids
              <li key={at}>{tool}</li>
            ))}
          </ol>
        </>
      )}
    </section>
  )
}

interface JobProps {
  job: ActivityJob
  tasks: readonly ActivityGroupTask[]
  /**
   * ColleagueSession sets this; the cards of BackgroundWork go without their members.
   */
  withMembers?: boolean
}

function JobCard({ job: { groupTaskId, kind, label, members, status }, tasks, withMembers }: JobProps) {
  const tr = useWorkbenchTr()
  const statusLabel = workStatusLabel(status, tr)
  // A job refers to its group task by id only. If the task isn't in the list this is undefined,
  // and the filter below drops it.
  const task = tasks.find(({ id }) => id === groupTaskId)?.label
  // Kind and status go through the same table of labels. In English, a job of kind "command" with
  // status "running" under the task "Report" reads "Command · Running · Report"; an empty part
  // vanishes together with its dot.
  const detail = [workStatusLabel(kind, tr), statusLabel, task].filter(Boolean).join(' · ')
  return (
    <ActivityCard title={label} status={status} statusLabel={statusLabel} detail={detail}>
      {withMembers && members.length > 0 && (
        <ul className={styles.members}>
          {members.map((member, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a session tells of these without ids
            <li key={at}>
              {member.done ? <Icon name="check" size={14} /> : <Pulse />}
              {member.label}
              {member.done && ` · ${workStatusLabel('done', tr)}`}
            </li>
          ))}
        </ul>
      )}
    </ActivityCard>
  )
}

function Processes({ processes }: { processes: readonly LabelledStatus[] }) {
  const tr = useWorkbenchTr()
  // Returns an array with no list around it, so it has to stand inside a ul, as it does in both
  // callers.
  return processes.map(({ label, status }, at) => {
    const name = workStatusLabel(status, tr)
    // biome-ignore lint/suspicious/noArrayIndexKey: a session tells of these without ids
    return <ActivityCard key={at} title={label} status={status} statusLabel={name} detail={name} />
  })
}

function Subagents({ subagents }: { subagents: readonly LabelledStatus[] }) {
  const tr = useWorkbenchTr()
  // Unlike jobs and processes, a subagent gets a plain list item of one line, with the state both
  // in words and as a pill.
  return subagents.map(({ label, status }, at) => {
    const name = workStatusLabel(status, tr)
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a session tells of these without ids
      <li key={at} className={styles.part}>
        {label} · {name}
        <ActivityPill status={status} text={name} />
      </li>
    )
  })
}
