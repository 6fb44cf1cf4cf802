/*
 * Puts the state of a bot, its jobs, its quota and its models into words, and works out which
 * models and efforts can be chosen. The functions keep no state; the translator and, where time
 * counts, `now` are handed in. `botActivityText` gives the fullest answer: it prefers current
 * work, then background tasks, and falls back to `botStateText`. Being online is decided in one
 * place, so a bot that is switched off isn't taken for a working one, whatever its `state` says.
 */
import type { Translate } from '#shared/text/translate.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import type { BotJob, BotModelOption, BotRuntime } from '../data/live/BotRuntimes.ts'

export const createdText = (at: number, tr: Translate) =>
  fillPlaceholders(tr('{date} 创建'), { date: new Date(at).toLocaleDateString() })

const engines: Readonly<Record<string, string>> = { claude: 'Claude Code', agy: 'Agy' }

/**
 * An engine that isn't in the table is called Codex, whatever its id.
 */
export const botEngineLabel = (engine: string) => engines[engine] ?? 'Codex'

type State = Pick<BotRuntime, 'enabled' | 'state'>

/** Its computer can be asked. */
export const isBotOnline = ({ enabled, state }: State) => enabled && state !== 'offline'

export const isBotWorking = (runtime: State) => isBotOnline(runtime) && runtime.state === 'working'

/**
 * Brings its own separator, so callers can append it without asking whether anything is queued.
 */
function queuedSuffix(runtime: State & Pick<BotRuntime, 'queuedCount'>, tr: Translate) {
  const { queuedCount } = runtime
  return isBotOnline(runtime) && queuedCount > 0 ? ` · ${tr('排队中')} ${queuedCount}` : ''
}

/**
 * Offline is tested first because `state` may still say working while the bot is disabled. Any
 * state not named here counts as a fault: "crashed" shows `lastError`, or a general text if that
 * is empty.
 */
export function botStateText(runtime: BotRuntime, tr: Translate): string {
  const { activity, lastError, state } = runtime
  if (!isBotOnline(runtime)) return tr('离线')
  if (state === 'working') return (activity?.label || tr('工作中…')) + queuedSuffix(runtime, tr)
  if (state === 'online') return tr('在线') + queuedSuffix(runtime, tr)
  return state === 'connecting' ? tr('连接中…') : lastError || tr('连接异常')
}

/** What it does, with the helpers that it has. */
export function botWorkText(runtime: BotRuntime, tr: Translate): string {
  const { activity } = runtime
  const helpers = activity?.subagents ? ` (${tr('子代理')} ${activity.subagents})` : ''
  return (activity?.label || tr('工作中…')) + helpers + queuedSuffix(runtime, tr)
}

export const runningJobs = ({ jobs }: Pick<BotRuntime, 'jobs'>) =>
  jobs.filter(({ status }) => status === 'running').length

/**
 * A reported count wins; when it is 0 the running jobs are counted instead.
 */
export const backgroundTasks = (runtime: Pick<BotRuntime, 'backgroundCount' | 'jobs'>) =>
  runtime.backgroundCount || runningJobs(runtime)

export function botActivityText(runtime: BotRuntime, tr: Translate): string {
  if (isBotWorking(runtime)) return botWorkText(runtime, tr)
  const count = backgroundTasks(runtime)
  return count > 0 ? `${tr('后台任务')} ${count}${queuedSuffix(runtime, tr)}` : botStateText(runtime, tr)
}

/**
 * Both patterns take ASCII and full-width brackets, and only at the end of the label: "Deep (默认)"
 * becomes "Deep".
 */
const defaultMark = /[(（]默认[)）]$/
const inBrackets = /[(（]([^()（）]+)[)）]$/

/** A model as it is called, without a mark that it is the usual one. */
export const plainModelLabel = (label: string) => label.replace(defaultMark, '').trimEnd()

/**
 * An empty id means the default model. Its option may name the real one in brackets, so
 * "默认（Swift）" gives "默认 (Swift)"; brackets that hold only 默认 name nothing and are dropped. An id
 * without an option is shown as it is.
 */
export function botModelLabel(model: string, models: readonly BotModelOption[], tr: Translate): string {
  const id = model.trim()
  const option = models.find((one) => one.id === id)
  if (id) return option ? plainModelLabel(option.label) : id
  const name = inBrackets.exec(option?.label ?? '')?.[1]
  return name && name !== '默认' ? `${tr('默认')} (${name})` : tr('默认')
}

/** "42s", "3m5s", "2h10m". */
export function elapsedText(start: number, end: number | undefined, now: number): string {
  // A start that lies after the end, as when two clocks differ, counts as 0 seconds.
  const seconds = Math.max(0, Math.round(((end ?? now) - start) / 1000))
  if (seconds < 60) return `${seconds}s`
  const minutes = Math.floor(seconds / 60)
  // 185 seconds give "3m5s" and 120 give "2m". Hours keep their minutes even at zero, so 3600 give
  // "1h0m".
  if (minutes < 60) return seconds % 60 ? `${minutes}m${seconds % 60}s` : `${minutes}m`
  return `${Math.floor(minutes / 60)}h${minutes % 60}m`
}

export function jobStatusText({ exitCode, status }: Pick<BotJob, 'exitCode' | 'status'>, tr: Translate) {
  if (status === 'running') return tr('运行中')
  if (status === 'exited') return tr('已完成')
  if (status === 'stopped') return tr('已停止')
  // Compared with undefined, so that an exit code of 0 would still be shown.
  return exitCode === undefined ? tr('失败') : `${tr('失败')} (${exitCode})`
}

/** When a quota is whole again. */
export function quotaResetText(resetsAt: number | undefined, now: number, tr: Translate): string {
  if (resetsAt === undefined || !Number.isFinite(resetsAt)) return ''
  if (now >= resetsAt) return tr('即将重置')
  // At least one minute: ten seconds would otherwise round to 0.
  const all = Math.max(1, Math.round((resetsAt - now) / 60_000))
  // 1510 minutes are 1 day, 1 hour and 10 minutes. The minutes are left out once there are days.
  const parts = { d: Math.floor(all / 1440), h: Math.floor(all / 60) % 24, m: all % 60 }
  const text = parts.d
    ? parts.h
      ? '{d}天{h}时后重置'
      : '{d}天后重置'
    : parts.h
      ? parts.m
        ? '{h}时{m}分后重置'
        : '{h}小时后重置'
      : '{m}分后重置'
  return fillPlaceholders(tr(text), parts)
}

const usualEfforts = ['low', 'medium', 'high', 'xhigh']
const defaultModels: Readonly<Record<string, string>> = { claude: '跟随本机默认', agy: '跟随 Agy 默认' }

/** The models to choose from; the one in use is always among them. */
export function modelChoices(
  { engine, models }: BotRuntime,
  chosen: string,
  tr: Translate,
): readonly BotModelOption[] {
  // Without a list from the bot there is one entry with the empty id, which stands for the
  // engine's default.
  const offered = models.length ? models : [{ id: '', label: tr(defaultModels[engine] ?? '跟随 Codex 默认') }]
  return offered.some(({ id }) => id === chosen) ? offered : [...offered, { id: chosen, label: chosen }]
}

/**
 * The efforts of the chosen model come first, then those of the bot, then a fixed list in which
 * agy has no "max".
 */
export function effortChoices({ efforts, engine, models }: BotRuntime, chosen: string): readonly string[] {
  const ofModel = models.find(({ id }) => id === chosen)?.efforts
  if (ofModel?.length) return ofModel
  if (efforts.length) return efforts
  return engine === 'agy' ? usualEfforts : [...usualEfforts, 'max']
}
