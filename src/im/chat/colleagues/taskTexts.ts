/*
 * Turns the state of an agent's task and its subtasks into the icons and short Chinese texts that
 * a chat shows. Status is looked at before stage: a finished task gets its final wording, an
 * awaiting one its request for consent, and the stage matters just for what is left. Functions
 * that are given tr return translated text, while taskState returns the Chinese source text, so
 * its caller has to translate it. undefined or an empty list means that there is nothing to show.
 */
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import {
  type ActionKind,
  type AgentTaskStatus,
  activityCurrentStep,
  isActivityFinished,
  type SubTask,
} from '../../data/live/tasks/agentTask.ts'

/**
 * Typed by ActionKind, so a new kind doesn't compile until it has an icon here. stageIcons is
 * keyed by plain strings and needs the fallback in stepIcon.
 */
const kindIcons: Record<ActionKind, IconName> = {
  read: 'book',
  edit: 'pencil',
  test: 'shieldCheck',
  search: 'search',
  command: 'settings',
  think: 'sparkles',
  other: 'settings',
}
const stageIcons: Record<string, IconName> = {
  queued: 'clock',
  thinking: 'sparkles',
  history: 'search',
  working: 'settings',
  done: 'check',
  failed: 'warn',
}

/**
 * The type of an action wins over the stage: { stage: 'working', type: 'read' } gives 'book'.
 * Without a type the stage decides, and a stage that isn't in the table gets 'settings'.
 */
export const stepIcon = ({ stage, type }: { stage: string; type?: ActionKind }): IconName =>
  type ? kindIcons[type] : (stageIcons[stage] ?? 'settings')

/** Names of files and commands. */
export const isMonoActivityKind = (type: ActionKind | undefined) =>
  type === 'read' || type === 'edit' || type === 'test' || type === 'command'

interface TaskState {
  text: string
  icon?: IconName
  tone?: 'danger' | 'success' | 'quiet'
}

const finished: Record<string, TaskState> = {
  done: { text: '已完成', icon: 'check', tone: 'success' },
  denied: { text: '已拒绝', icon: 'close', tone: 'quiet' },
  cancelled: { text: '已取消', icon: 'stop', tone: 'quiet' },
  failed: { text: '未能完成', icon: 'warn', tone: 'danger' },
}

/**
 * Background is asked before the queue, so a background task that is still queued reads 后台运行 and
 * not 排队中. States that aren't finished carry no icon or tone.
 */
export function taskState({ background, stage, status }: AgentTaskStatus): TaskState {
  if (finished[status]) return finished[status]
  if (status === 'awaiting') return { text: '等待同意' }
  return { text: background ? '后台运行' : stage === 'queued' ? '排队中' : '处理中' }
}

/** What a task waits for, before it has begun. */
export function waitingNotes(task: AgentTaskStatus, requester: string, tr: Translate): string[] {
  const { background, detail, hostOnline, sinceMs = 0, stage, status } = task
  if (isActivityFinished(status)) return []
  const isAwaiting = status === 'awaiting'
  const isQueued = stage === 'queued'
  // Whole minutes, rounded down: 59,999 ms gives 0 and no note of the wait, 119,000 ms gives 1.
  const minutes = Math.floor(sinceMs / 60_000)
  const waited = minutes > 0 ? `(${tr('已等')} ${minutes} ${tr('分钟')})` : ''
  const isAway = hostOnline === false
  return [
    isQueued && !background && !isAwaiting && `${tr('收到了,正在赶来')}${waited}`,
    isAwaiting && (detail ?? `${requester} ${tr('想请她帮忙,等主人同意')}`.trim()),
    isAway && isAwaiting && tr('她的电脑现在不在线；主人同意后，要等电脑上线才会开工'),
    isAway && !isAwaiting && isQueued && tr('她的电脑还没上线；10 分钟内上线就会接单，超时这一单会取消'),
  ].filter((note) => note !== false)
}

/** Nothing while nothing is being done. */
export function nowText(task: AgentTaskStatus, tr: Translate): string | undefined {
  const { stage, status } = task
  if (isActivityFinished(status) || status === 'awaiting' || stage === 'queued') return undefined
  const label = activityCurrentStep(task)
  return tr(label ?? (stage === 'history' ? '正在翻聊天记录' : '正在思考回复'))
}

/** A row that stands for tasks that aren't listed says how many they are. */
export function omittedText({ id }: SubTask, tr: Translate): string | undefined {
  // The counts are read out of the id: 'omitted:12:3' stands for 12 tasks, 3 of them failed.
  // Another id matches nothing, count stays undefined and so does the result. Both are strings, so
  // '0' is truthy and still gives a text.
  const [, count, failed] = /^omitted:(\d+):(\d+)$/.exec(id) ?? []
  return count && fillPlaceholders(tr('另有 {count} 项未显示（其中 {failed} 项失败）'), { count, failed })
}

const subTaskStates = { queued: '排队中', running: '进行中', done: '已完成', failed: '失败' }

export const subTaskState = ({ detail, status }: SubTask, tr: Translate) =>
  status === 'running' && detail ? detail : tr(subTaskStates[status])
