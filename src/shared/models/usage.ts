import { isRecord } from '../records.ts'
import { sumCredits } from './sumCredits.ts'

export interface UsageTotals {
  credits: number
  tokens: number
}

export interface UsageRow extends UsageTotals {
  /** A model's name, or the key of a metered service. */
  model: string
  modelId?: string
  provider?: string
  inputTokens?: number
  outputTokens?: number
  cacheReadTokens?: number
  /** No model but a metered service, for which tokens aren't counted. */
  service?: true
}

export interface UsageDay extends UsageTotals {
  day: string
  models: UsageRow[]
}

/** All days are calendar days in UTC, YYYY-MM-DD. */
export interface UsageHistory {
  /** The first day that the history covers. */
  from: string
  today: string
  weekStart: string
  days: UsageDay[]
}

type Periods<Value> = { today: Value; week: Value; month: Value }

export interface UsageReport extends Periods<UsageTotals> {
  byModel?: Periods<UsageRow[]>
  history?: UsageHistory
}

interface MonthUsage {
  days: UsageDay[]
  totals: UsageTotals
  start: string
  end: string
}

/** What the relay bills besides the tokens of models, by the key in usage rows. */
const meteredServiceNames: ReadonlyMap<string, string> = new Map([
  ['web_search', '网页搜索'],
  ['image_gen', '图片生成'],
  ['audio_gen', '音频生成'],
  ['video_gen', '视频生成'],
  ['tts_gen', '语音朗读'],
  ['el_tts', '语音朗读'],
  ['el_stt', '语音转写'],
  ['el_sfx', '音效生成'],
  ['el_music', '音乐生成'],
  ['voice_input', '语音输入'],
  ['voice_review', '通话复盘'],
  ['voice_call', 'AI 语音通话'],
  ['aiccs_dial', '电话外呼'],
  ['map_query', '地图查询'],
])

const serviceNames = new Set(meteredServiceNames.values())

const isTotals = (value: unknown) =>
  isRecord(value) && Number.isFinite(value.credits) && Number.isFinite(value.tokens)

export const isUsageReport = (value: unknown): value is UsageReport =>
  isRecord(value) && [value.today, value.week, value.month].every(isTotals)

export function markMeteredService(row: UsageRow): UsageRow {
  const name = meteredServiceNames.get(row.model) ?? row.model
  return serviceNames.has(name) ? { ...row, model: name, service: true } : row
}

const dayMs = 86_400_000
const mostDays = 71

const dayOf = (time: number) => new Date(time).toISOString().slice(0, 10)

/** Whether the relay means this day by "today": in China it names the one before until eight in the morning. */
export function isRelaysToday(time: number) {
  const date = new Date(time)
  return date.getDate() === date.getUTCDate()
}

/** The days from today back to the first one, at most ten weeks of them. */
export function usageDays(from: string, today: string): string[] {
  const start = Date.parse(`${today}T00:00:00Z`)
  if (Number.isNaN(start)) return []
  return Array.from({ length: mostDays }, (_, back) => dayOf(start - back * dayMs)).filter(
    (day) => day >= from,
  )
}

/** The months of this year that the history covers from their first day, newest first. */
export function usageMonths(history: UsageHistory | undefined): string[] {
  if (!history) return []
  const { from, today } = history
  const [year, month] = today.split('-')
  return Array.from({ length: Number(month) }, (_, index) => `${year}-${String(index + 1).padStart(2, '0')}`)
    .filter((name) => `${name}-01` >= from)
    .reverse()
}

export function monthUsage({ days: all, today }: UsageHistory, month: string): MonthUsage {
  const days = all.filter(({ day }) => day.startsWith(month) && day <= today)
  const [year, number] = month.split('-').map(Number)
  const lastDay = dayOf(Date.UTC(year!, number!, 0))
  return {
    days,
    totals: {
      credits: sumCredits(days.map(({ credits }) => credits)),
      tokens: days.reduce((sum, { tokens }) => sum + tokens, 0),
    },
    start: `${month}-01`,
    end: lastDay < today ? lastDay : today,
  }
}
