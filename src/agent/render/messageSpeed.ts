import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'

const leastTokens = 20
const leastDurationMs = 300
const maxAheadMs = 5000
const maxAgoMs = 6 * 60 * 60 * 1000

const countCjkUnits = (text: string) =>
  text.match(/[\u3000-\u9fff\uac00-\ud7a3\uf900-\ufaff\uff00-\uffef]/g)?.length ?? 0

/** Roughly how many tokens a model needed for the text. */
export function estimateTokens(text: string) {
  const wide = countCjkUnits(text)
  return wide / 1.6 + (text.length - wide) / 3.5
}

type MeasuredMessage = Partial<Pick<SessionMessage, 'role' | 'usage' | 'outputTiming'>>

/** The speed as the computer measured it; short outputs say nothing. */
export function outputTokensPerSecond({ role = 'assistant', usage, outputTiming }: MeasuredMessage) {
  const { outputTokens = Number.NaN } = usage ?? {}
  const { firstAt = Number.NaN, lastAt = Number.NaN, hiddenTokens = 0 } = outputTiming ?? {}
  const visibleOutputTokens = outputTokens - Math.max(0, hiddenTokens)
  const outputDurationMs = lastAt - firstAt
  return role === 'assistant' && visibleOutputTokens >= leastTokens && outputDurationMs >= leastDurationMs
    ? visibleOutputTokens / (outputDurationMs / 1000)
    : undefined
}

export function tokensPerSecondText(rate: number) {
  if (!(rate >= 0 && rate < Number.POSITIVE_INFINITY)) return ''
  const rounded = Math.round(rate)
  if (rounded > 999) return '999+'
  return rounded < 1 ? '<1' : String(rounded)
}

function speedWithUnitText(rate: number) {
  const text = tokensPerSecondText(rate)
  return text && `${text} tok/s`
}

/** Shown with a finished reply; empty when nothing was measured. */
export const messageSpeedLabel = (message: MeasuredMessage & Pick<SessionMessage, 'role'>) =>
  speedWithUnitText(outputTokensPerSecond(message) ?? Number.NaN)

/** The start of a turn by the computer's clock, unless that can't be right. */
export const clampStartTime = (start: number | undefined, now: number) =>
  start !== undefined && start <= now + maxAheadMs && start >= now - maxAgoMs
    ? Math.min(start, now)
    : undefined

/** A duration as "0:59" or "1:00:00". */
export function clockText(ms: number) {
  const seconds = Number.isFinite(ms) ? Math.max(0, Math.floor(ms / 1000)) : 0
  const minutes = Math.floor(seconds / 60)
  const twoDigits = (value: number) => String(value % 60).padStart(2, '0')
  return minutes < 60
    ? `${minutes}:${twoDigits(seconds)}`
    : `${Math.floor(minutes / 60)}:${twoDigits(minutes)}:${twoDigits(seconds)}`
}
