import { callAnnounceMaxChars } from '#shared/calls/callNotices.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { clipCodePoints, cutToUnits } from '#shared/text/codePoints.ts'
import { isBlank, oneLine } from '#shared/text/whitespace.ts'
import type { CallTaskOutcome } from './callTask.ts'

/** The first line that says something. */
export const callTaskSummary = (text: string, limit = 40) =>
  clipCodePoints(text.split('\n').map(oneLine).find(Boolean) ?? '', limit)

/** Work without an answer hasn't been done. */
export const callAnswerOutcome = (text: string, outcome: CallTaskOutcome): CallTaskOutcome =>
  isBlank(text) ? 'failed' : outcome

export const interruptedText = '这一轮被中断了,没拿到结果'

/** What answers a request whose run gave no answer; nothing when the run's result explains nothing. */
export function toolResultFallbackText(result: unknown, isWithdrawn = false): string {
  if (isWithdrawn) return '已撤下,没有做'
  if (!isRecord(result)) return ''
  if (result.ok === false) return filledText(result.error) ?? '这一句没接上'
  if (result.queued === true) return '上一轮还没结束,这句没接上'
  return result.outcome === 'cancelled' ? interruptedText : ''
}

/** How a result is told that the call hasn't asked for. */
export function callAnnounceText(text: string, outcome: CallTaskOutcome): string {
  const said = text.trim()
  const told = outcome === 'failed' ? `有一件后台的事没办成:${said || '原因不明'}` : said
  return told.length > callAnnounceMaxChars ? `${cutToUnits(told, callAnnounceMaxChars - 1)}…` : told
}
