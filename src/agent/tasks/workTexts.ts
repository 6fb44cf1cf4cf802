/*
 * Puts tasks, services and monitors into words, as one line of state or as pairs of name and value
 * for the details. It takes rows already checked by readWork.ts, where undefined means not told,
 * and most of the care here goes into leaving such parts out or saying that they are unrecorded.
 * Nothing is stored; the current time, the place and the translator come in as arguments.
 */
import { fillPlaceholders } from '#i18n/locale.ts'
import { isTaskFinished } from '#shared/tasks/backgroundTask.ts'
import { formatElapsed } from '#shared/text/elapsed.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import type { ListedTask, Monitor, Owner, Service } from './readWork.ts'
import { isOwnedBy } from './readWork.ts'

const memberRoleLabels: Readonly<Record<string, string>> = {
  explore: '探索',
  plan: '规划',
  review: '审查',
  verify: '验证',
  general: '执行',
  synthesis: '综合',
}

/** What the members of a role do; roles that nobody here knows keep their name. */
export const memberRoleLabel = (role: string, tr: Translate) =>
  Object.hasOwn(memberRoleLabels, role) ? tr(memberRoleLabels[role]!) : role

/**
 * Typed by status, so a new status doesn't compile until it has a label here. An error is worded
 * like a normal end.
 */
export const taskStatusLabels: Readonly<Record<ListedTask['status'], string>> = {
  queued: '排队中',
  running: '运行中',
  cancelling: '取消中',
  done: '已结束',
  error: '已结束',
  cancelled: '已取消',
}

/** "999", "1.0k", "1.5M". */
export function formatTokenCount(tokens: number): string {
  if (tokens < 1000) return String(tokens)
  return tokens < 1_000_000 ? `${(tokens / 1000).toFixed(1)}k` : `${(tokens / 1_000_000).toFixed(1)}M`
}

/** What a task is and how far it has got, in one line. */
export function taskLine(task: ListedTask, now: number, tr: Translate): string {
  // Without a count of agents the listed members are counted. Zero tokens or tool calls are falsy
  // and so drop out of the line together with undefined.
  const { kind, agentCount = task.members?.length ?? 0, status, tokens, toolCalls } = task
  return [
    ...(kind === 'command' ? [tr('命令')] : ['Agent', `${agentCount} ${tr('子智能体')}`]),
    progressOf(task, now, tr),
    tokens && `${formatTokenCount(tokens)} tokens`,
    toolCalls && counted(toolCalls, tr('次工具')),
    status === 'cancelled' || status === 'error' ? tr(taskStatusLabels[status]) : undefined,
  ]
    .filter(Boolean)
    .join(' · ')
}

function progressOf(task: ListedTask, now: number, tr: Translate) {
  // A finished task is timed from its creation, waiting included, and a running one from its
  // start. A task created at 0 and started at 5000 shows 5s at 10,000. If the end is unknown, the
  // time used comes out as 0s.
  const { status, createdAt, startedAt = createdAt, finishedAt = createdAt } = task
  if (isTaskFinished(task)) return `${tr('用时')} ${formatElapsed(finishedAt - createdAt)}`
  if (status === 'queued') return tr('等待执行槽位')
  return status === 'cancelling' ? tr('取消中') : formatElapsed(now - startedAt)
}

/** What stands in the place of a log that is empty. */
export function emptyLogText(task: ListedTask, tr: Translate): string {
  if (isTaskFinished(task)) return tr('没有日志输出')
  if (task.status === 'queued') return tr('等待后台执行槽位…')
  return tr(task.kind === 'command' ? '命令正在运行，还没有输出…' : '正在启动子智能体，还没有进度输出…')
}

const goneTexts: Readonly<Record<string, string>> = {
  stopped: '已停止',
  orphaned: '主进程已退出，可能还有残留进程',
  rebooted: '电脑重启过，它没有再起来',
  exited: '已退出',
}

/**
 * The flag stopping counts only while the service is alive. Once it is gone, an exit code is added
 * only for the reason 'exited' and only if it isn't zero, as in 已退出 · 退出码 137.
 */
export function serviceStateText({ alive, stopping, goneReason = '', exitCode }: Service, tr: Translate) {
  if (alive) return tr(stopping ? '正在停止…' : '运行中')
  // Reasons come from the computer, so only own keys count; a word like 'toString' would otherwise
  // find an inherited function instead of a text.
  const text = tr(Object.hasOwn(goneTexts, goneReason) ? goneTexts[goneReason]! : '进程已不在')
  return goneReason === 'exited' && exitCode ? `${text} · ${tr('退出码')} ${exitCode}` : text
}

const lifetimes: Readonly<Record<string, string>> = {
  temporary: '临时使用',
  review: '保留供验收',
  persistent: '长期保留',
}

function ownerText(owner: Owner | undefined, place: Owner, tr: Translate): string {
  if (!owner) return tr('归属未记录')
  const whose = tr(isOwnedBy(owner, place) ? '本会话' : '其他会话')
  return [whose, tr(owner.world === 'workspace' ? '助理会话' : '代码会话'), owner.sessionId].join(' · ')
}

export type Fact = readonly [name: string, value: string]

/**
 * Owner, purpose and lifetime are always listed, with a text saying so when they weren't recorded;
 * the reason for keeping it appears only if there is one.
 */
export function serviceFacts(service: Service, place: Owner, tr: Translate): Fact[] {
  const { purpose, lifetime = '', retainReason, owner } = service
  const kept = Object.hasOwn(lifetimes, lifetime) ? lifetimes[lifetime]! : '保留方式未记录'
  return [
    [tr('归属'), ownerText(owner, place, tr)],
    [tr('用途'), purpose ?? tr('用途未记录')],
    [tr('保留方式'), tr(kept)],
    ...(retainReason ? [[tr('保留原因'), retainReason] as const] : []),
  ]
}

export function monitorFacts({ why, source, owner }: Monitor, place: Owner, tr: Translate): Fact[] {
  const own: Fact = [tr('归属'), ownerText(owner, place, tr)]
  // The source is a fact of its own only beside a reason for watching; otherwise the owner stands
  // alone.
  return why && source ? [[tr('监听对象'), source], own] : [own]
}

/**
 * Compared with undefined and not by truth, so that 0 ms left and 0 wakes still show. One wake of
 * at most three reads 已唤醒 1/3 次, and without a maximum the total is left out.
 */
export function monitorLine({ remainingMs, wakesUsed: used, maxWakes: max }: Monitor, tr: Translate): string {
  return [
    tr('监听中'),
    remainingMs !== undefined && fillPlaceholders(tr('剩余 {time}'), { time: formatElapsed(remainingMs) }),
    used !== undefined &&
      fillPlaceholders(tr(max === undefined ? '已唤醒 {used} 次' : '已唤醒 {used}/{max} 次'), { used, max }),
  ]
    .filter(Boolean)
    .join(' · ')
}
