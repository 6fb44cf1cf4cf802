/*
 * Condenses a colleague's activity into what its card shows. sessionViewOf folds the stream, cuts
 * out the current turn and counts the running work; deriveActivityPhase then picks one phase and
 * one headline from that view. Both must be given the same activity, as the second only checks
 * that there is one and takes the rest from the view. elapsedSeconds stands apart and chooses the
 * moment from which time counts.
 */
import { fillPlaceholders } from '#shared/text/translate.ts'
import type { ActivityGroupTask, WorkbenchActivity } from '../../records/activity.ts'
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'
import { type ActivityStreamItem, currentTurn, foldActivityStream } from './activityStream.ts'
import { isLive, workStatusLabel } from './workStatus.ts'

/**
 * The order matters: the phase bar shows whatever comes before the current phase as done.
 */
export const activityPhases = [
  ['connecting', '接入'],
  ['thinking', '思考'],
  ['tools', '工具 / 协同'],
  ['responding', '输出回复'],
] as const

type ActivityPhase = (typeof activityPhases)[number][0]

/** What of a colleague's activity is shown, and what follows from it. */
export interface SessionView {
  items: readonly ActivityStreamItem[]
  /** After the last instruction. */
  turn: readonly ActivityStreamItem[]
  context: Extract<ActivityStreamItem, { kind: 'context' }> | undefined
  /** The one that is under way, else the first. */
  focusTask: ActivityGroupTask | undefined
  isLive: boolean
  runningSubagents: number
  /**
   * Jobs and processes; subagents are counted apart.
   */
  runningBackground: number
  toolCount: number
}

export function sessionViewOf(id: string, activity: WorkbenchActivity | undefined): SessionView {
  // The defaults at both levels let a missing activity or body yield an empty view.
  const { body, owner, tasks = [], workingIds = [] } = activity ?? {}
  const { children = [], jobs = [], processes = [] } = body ?? {}
  // Without the owner flag there are no items, no turn and no context, but the counts of running
  // work still come from the body.
  const items = foldActivityStream(owner && body ? body.stream : [])
  const { context, turn } = currentTurn(items)
  const background = [...jobs, ...processes]
  // The tool count prefers the current turn and falls back to the body's own list when the turn
  // has none: 2 tools in the turn give 2, even if the body lists 9.
  return {
    items,
    turn,
    context,
    focusTask: tasks.find(isLive) ?? tasks[0],
    isLive: body?.inProgress === true || workingIds.includes(id) || [...background, ...tasks].some(isLive),
    runningSubagents: children.filter(isLive).length,
    runningBackground: background.filter(isLive).length,
    toolCount: turn.filter(({ kind }) => kind === 'tool').length || (body?.tools.length ?? 0),
  }
}

const toolSteps = new Set(['command', 'edit', 'read', 'search', 'test', 'team', 'other'])

/** How far a colleague is, and what it is doing in a few words. */
export function deriveActivityPhase(
  activity: WorkbenchActivity | undefined,
  hasFailed: boolean,
  session: SessionView,
  tr: WorkbenchTranslate,
): { phase: ActivityPhase; headline: string } {
  if (!activity) {
    const headline = hasFailed
      ? tr('暂时无法读取活动')
      : tr('正在接入本体实时流…', 'Connecting to live stream…')
    return { phase: 'connecting', headline }
  }
  // From here on the first match wins, so the order of the checks is their precedence. What is
  // happening right now comes before what has ended, and mere signs of being at work come last.
  const { focusTask, runningBackground, runningSubagents, turn } = session
  const messages = turn.filter((item) => item.kind === 'message')
  const tools = turn.filter((item) => item.kind === 'tool')
  const last = turn.at(-1)
  if (messages.some(({ live, text }) => text && live))
    return { phase: 'responding', headline: tr('正在实时输出回复…') }
  // Words that have ended count only in last place. If a finished tool follows them, the checks go
  // on.
  if (last?.kind === 'message' && last.text) return { phase: 'responding', headline: tr('已输出最新进展') }

  // If several run at once, the latest gives its name.
  const runningTool = tools.findLast(({ status }) => status === 'running')
  if (runningTool)
    return {
      phase: 'tools',
      headline: fillPlaceholders(tr('正在调用 {tool}'), { tool: runningTool.name }),
    }
  if (runningSubagents > 0) {
    const english = runningSubagents === 1 ? 'Coordinating {n} subagent…' : 'Coordinating {n} subagents…'
    const headline = fillPlaceholders(tr('子代理协同执行中（{n}）…', english), { n: runningSubagents })
    return { phase: 'tools', headline }
  }
  if (messages.some(({ thinking }) => thinking?.live))
    return { phase: 'thinking', headline: tr('正在深度思考…') }

  const steps = focusTask?.steps ?? []
  const lastTool = tools.at(-1)
  const lastStep = steps.at(-1)
  // No tool is running at this point, so the last one is spoken of as completed.
  if (lastTool)
    return {
      phase: 'tools',
      headline: fillPlaceholders(tr('已完成 {tool}，继续处理中…'), { tool: lastTool.name }),
    }
  // Either sign is enough for the phase, but the headline depends on the steps: "read" and then
  // "edit" names the editing, while background work without steps gets the general sentence.
  if (runningBackground > 0 || steps.some((step) => toolSteps.has(step))) {
    const headline = lastStep
      ? fillPlaceholders(tr('当前阶段：{step}'), { step: workStatusLabel(lastStep, tr) })
      : tr('工具与后台任务执行中…')
    return { phase: 'tools', headline }
  }
  if (session.isLive || steps.includes('think'))
    return { phase: 'thinking', headline: tr('本体正在分析与处理中…') }
  return { phase: 'connecting', headline: tr('本体实时连接就绪') }
}

const longestTurnMs = 6 * 60 * 60 * 1000

/** An instruction may be old, and another device's clock wrong: then the time counts from when it was first seen. */
export function elapsedSeconds(toldAt: number | undefined, firstSeenAt: number, now: number) {
  // An instruction exactly six hours old is already too old.
  const isTrusted = toldAt !== undefined && toldAt <= now && now - toldAt < longestTurnMs
  // Part seconds are dropped, so 1500 ms count as 1, and a first sight later than now gives 0
  // instead of a negative time.
  return Math.max(0, Math.floor((now - (isTrusted ? toldAt : firstSeenAt)) / 1000))
}
