import { answerDrafts } from '#attention/answer/answerDrafts.ts'
import { writingAgent } from '#shared/im/agentIds.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useStore } from '#ui/useStore.ts'
import { type AgentTaskStatus, needsUserAction } from '../../data/live/tasks/agentTask.ts'
import { type BackgroundWorkGroup, buildBackgroundWorkGroups } from '../../data/live/tasks/backgroundWork.ts'
import { placeAgentCards } from '../../data/live/tasks/placeAgentCards.ts'
import { useIm } from '../../Im.ts'
import { useConv } from '../ChatContext.ts'
import { lateAnswers } from './lateAnswers.ts'

interface GroupWork {
  /** The cards behind each message. */
  after: ReadonlyMap<number, readonly AgentTaskStatus[]>
  /** Those after the last one. */
  bottom: readonly AgentTaskStatus[]
  /** How many belong to messages that aren't loaded. */
  earlier: number
  /** By the latest message of each colleague that works in the background. */
  badges: ReadonlyMap<number, BackgroundWorkGroup>
}

const noWork: GroupWork = { after: new Map(), bottom: [], earlier: 0, badges: new Map() }

/** Where the work of a group's AI colleagues shows among its messages. */
export function useGroupWork(rows: readonly ImMessage[]): GroupWork {
  const conv = useConv()
  const { signIn, taskCards, tasks: all } = useIm().messaging
  const { tasks } = useStore(all.of(conv))
  const isHidden = useStore(taskCards, () => taskCards.isAgentCardsHidden(conv))
  const late = useStore(answerDrafts, ({ drafts }) =>
    tasks.flatMap((task) => (lateAnswers(task, drafts, signIn.me).length > 0 ? task.taskId : [])).join(' '),
  )
  return isGroupChat(conv) && tasks.length > 0 ? groupWork(rows, tasks, isHidden, late.split(' ')) : noWork
}

/** Of hidden cards those stay on which there is something to do, or an answer that came too late. */
export function groupWork(
  rows: readonly ImMessage[],
  tasks: readonly AgentTaskStatus[],
  isHidden: boolean,
  late: readonly string[] = [],
): GroupWork {
  const isCard = (task: AgentTaskStatus) =>
    !isHidden || needsUserAction(task) || (task.taskId && late.includes(task.taskId))
  const { above, bottom, bySeq } = placeAgentCards(rows, tasks.filter(isCard))
  return { after: bySeq, bottom, earlier: above.length, badges: latestMessages(rows, tasks) }
}

function latestMessages(rows: readonly ImMessage[], tasks: readonly AgentTaskStatus[]) {
  const badges = new Map<number, BackgroundWorkGroup>()
  for (const group of buildBackgroundWorkGroups(tasks)) {
    const { colleagueId } = group
    const latest = rows.findLast((row) => writingAgent(row) === colleagueId)
    if (latest) badges.set(latest.seq, group)
  }
  return badges
}
