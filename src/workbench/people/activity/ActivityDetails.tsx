/*
 * Lays out what is known of one colleague's activity, in three stages. Before the first answer
 * there is only a waiting or failure line. With an answer but no session items, it shows the
 * group's tasks and, where the owner flag is set, the session summary. With items, the live stream
 * takes the room and the tasks and background work move into a bar above it.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import type { WorkbenchActivity } from '../../records/activity.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import type { GroupRosterEntry } from '../groupRosterLoader.ts'
import { ParticipantAvatar } from '../ParticipantAvatar.tsx'
import styles from './ActivityDetails.module.css'
import { ActivityStream } from './ActivityStream.tsx'
import { sessionViewOf } from './activityPhase.ts'
import { BackgroundWork, ColleagueSession } from './ColleagueSession.tsx'
import { GroupTasks, WorkBar } from './GroupTasks.tsx'

interface Props {
  workbench: Workbench
  id: string
  member: GroupRosterEntry | undefined
  /** The last that was told, also after a failure: nobody loses what they are reading. */
  activity: WorkbenchActivity | undefined
  hasFailed: boolean
}

/** All that there is to see of a colleague's work: live, where its session may be watched. */
export function ActivityDetails({ workbench, id, member, activity, hasFailed }: Props) {
  const tr = useWorkbenchTr()
  if (!activity)
    return (
      <p className={styles.status} role="status">
        {hasFailed ? <Icon name="warn" size={16} /> : <Spinner />}
        {hasFailed ? tr('暂时无法读取活动') : tr('正在接入本体实时流…', 'Loading live stream…')}
      </p>
    )
  const { body, owner, tasks } = activity
  const { focusTask, items } = sessionViewOf(id, activity)
  // Tasks come first when there are some; with none, the session goes ahead and GroupTasks follows
  // with its empty list.
  if (items.length === 0 || !body)
    return (
      <>
        {tasks.length > 0 && <GroupTasks tasks={tasks} />}
        {owner && <ColleagueSession activity={activity} />}
        {tasks.length === 0 && <GroupTasks tasks={tasks} />}
      </>
    )
  // Decides on the bar and its count: 2 tasks, 1 job and 2 processes give 5, and at zero there is
  // no bar.
  const others = body.jobs.length + body.processes.length + body.children.length
  // Without a member the name is empty, which ParticipantAvatar turns into a question mark.
  const participant = { kind: 'ai', id, name: member?.name ?? '' } as const
  return (
    <>
      {tasks.length + others > 0 && (
        <WorkBar focusTask={focusTask} count={tasks.length + others}>
          {tasks.length > 0 && <GroupTasks tasks={tasks} />}
          {others > 0 && <BackgroundWork body={body} tasks={tasks} />}
        </WorkBar>
      )}
      <ActivityStream
        items={items}
        inProgress={body.inProgress}
        face={
          <ParticipantAvatar
            workbench={workbench}
            participant={participant}
            members={member ? [member] : []}
            size="xs"
          />
        }
      />
    </>
  )
}
