/*
 * Turns a task, its activity and the group's members into what a view needs to show its standing
 * and the actions on it. The savers are worked out first, because their legs and live AI savers
 * feed the status rules. Each leg can be labelled on its own, while the task gets one status: a
 * finished task wins, then several legs are merged into a counted label, and otherwise the task's
 * own work decides. Optional fields are left out of the result when there is no value.
 */
import { fillPlaceholders } from '#i18n/locale.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import type { SaverKey } from '../records/fields.ts'
import type { TaskLeg, TaskWorkState, WorkbenchTask } from '../records/task.ts'
import type { WorkbenchTranslate } from '../texts/workbenchTr.ts'
import { type TaskActivity, type TaskSavers, taskSavers } from './taskSavers.ts'

/** In Chinese and, as the same words mean something else elsewhere, in English. */
export const taskWorkStateLabels: { [State in TaskWorkState]: readonly [chinese: string, english: string] } =
  {
    awaiting: ['待审批', 'Awaiting approval'],
    pending: ['待执行', 'Queued'],
    running: ['执行中', 'Running'],
    denied: ['已拒绝', 'Rejected'],
    failed: ['执行失败', 'Failed'],
    done: ['等待完成确认', 'Awaiting confirmation'],
  }

export interface TaskState {
  /**
   * Adds two standings for when no work state applies: someone has the task, or nobody does.
   */
  key: TaskWorkState | 'assigned' | 'unassigned'
  label: string
}

export interface TaskDisplay extends TaskSavers {
  /** Several do it side by side. */
  isMulti: boolean
  /** The only one who does it. */
  member?: GroupRosterEntry
  status: TaskState
  legStateInfo: (leg: TaskLeg) => TaskState
  /** Parts that the user may allow. */
  awaitingLegs: readonly TaskLeg[]
  anyFailedLeg: boolean
  anyCanAnswer: boolean
  /** The user's own part that is still open. */
  selfHumanLeg?: TaskLeg
  /** Others do it, and the user has no part in it. */
  isOthers: boolean
  taskSaver?: SaverKey
}

/** How a task stands, and what can be done about it. */
export function taskDisplay(
  task: WorkbenchTask,
  activity: TaskActivity,
  members: readonly GroupRosterEntry[],
  tr: WorkbenchTranslate,
): TaskDisplay {
  const savers = taskSavers(task, activity)
  const { legs, liveAiSavers } = savers
  // Takes only the assignee, so that both a leg and the bare task assignee can be tested.
  const isLiveBot = ({ assignee }: Pick<TaskLeg, 'assignee'>) =>
    assignee.kind === 'bot' && liveAiSavers.includes(assignee.id)
  const labelled = (state: TaskWorkState): TaskState => ({
    key: state,
    label: tr(...taskWorkStateLabels[state]),
  })
  const state = (key: TaskState['key'], chinese: string, english: string): TaskState => ({
    key,
    label: tr(chinese, english),
  })
  const memberOf = ({ kind, id }: TaskLeg['assignee']) =>
    members.find((member) => member.kind === kind && member.id === id)

  // The order matters: a finished leg ignores its work, and a wait for a reply hides the work
  // state. Liveness counts only for a leg without work, and only while the task is open.
  const legStateInfo = (leg: TaskLeg): TaskState => {
    if (leg.done) return state('done', '已完成', 'Done')
    if (leg.work?.waitingForReply) return state('awaiting', '待回复', 'Awaiting reply')
    if (leg.work) return labelled(leg.work.state)
    return !task.done && isLiveBot(leg) ? labelled('running') : state('assigned', '待办理', 'Assigned')
  }

  const open = legs.filter((leg) => !leg.done)
  // A leg awaiting approval that the user can't decide is left out, so it doesn't make the
  // combined status awaiting either.
  const awaitingLegs = open.filter(({ work }) => work?.state === 'awaiting' && work.canDecide)
  const anyFailedLeg = open.some(({ work }) => work?.state === 'failed' || work?.state === 'denied')
  const isMulti = legs.length > 1

  const statusOfSeveral = (): TaskState => {
    // Three legs with one finished give d = 1 and n = 3, so a live bot on an open leg yields "1/3
    // done · Running".
    const counts = { d: legs.length - open.length, n: legs.length }
    const counted = (key: TaskState['key'], chinese: string, english: string): TaskState => ({
      key,
      label: fillPlaceholders(tr(chinese, english), counts),
    })
    // Running outranks approval, which outranks failure; plain progress comes last.
    const isRunning = open.some((leg) => leg.work?.state === 'running' || isLiveBot(leg))
    if (isRunning && counts.d > 0)
      return counted('running', '{d}/{n} 完成 · 执行中', '{d}/{n} done · Running')
    if (isRunning) return counted('running', '{n} 人并行 · 执行中', '{n} parallel · Running')
    if (awaitingLegs.length > 0) return counted('awaiting', '{n} 人协同 · 待审批', '{n} assignees · Awaiting')
    if (anyFailedLeg) return counted('failed', '{n} 人协同 · 待重试', '{n} assignees · Needs retry')
    if (counts.d > 0) return counted('assigned', '{d}/{n} 已完成', '{d}/{n} done')
    return counted('assigned', '{n} 人协同', '{n} assignees')
  }
  const statusOf = (): TaskState => {
    const { activeFollowups = 0, assignee, done, work } = task
    if (done) return state('done', '已完成', 'Completed')
    if (isMulti) return statusOfSeveral()
    if (work?.waitingForReply) return state('awaiting', '待回复', 'Awaiting reply')
    // Must come before the general work label, which would show this pending task as queued.
    if (work?.state === 'pending' && activeFollowups > 0)
      return state('awaiting', '等待协同', 'Waiting on collaborator')
    if (work) return labelled(work.state)
    if (assignee && isLiveBot({ assignee })) return labelled('running')
    return assignee ? state('assigned', '待办理', 'Assigned') : state('unassigned', '未指派', 'Unassigned')
  }

  const member = task.assignee && memberOf(task.assignee)
  const selfHumanLeg = open.find(({ assignee }) => assignee.kind === 'human' && memberOf(assignee)?.self)
  const me = members.find(({ self }) => self)
  // Checks all legs, not just open ones, so a user whose part is done still counts as taking part.
  // Comparing by identity works because both sides come from the same members array.
  const isOthers =
    me !== undefined && open.length > 0 && !legs.some(({ assignee }) => memberOf(assignee) === me)
  // Undefined when there are no savers, and the field is then omitted below.
  const [taskSaver] = savers.allSavers
  return {
    ...savers,
    isMulti,
    isOthers,
    status: statusOf(),
    legStateInfo,
    awaitingLegs,
    anyFailedLeg,
    anyCanAnswer: open.some(({ work }) => work?.canAnswer === true),
    ...(member && { member }),
    ...(selfHumanLeg && { selfHumanLeg }),
    ...(taskSaver && { taskSaver }),
  }
}
