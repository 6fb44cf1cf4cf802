import { timeOfDay } from '#shared/text/clockText.ts'
import { mailPersonName } from '../engine/mailAddressText.ts'
import type { MailAddress } from '../engine/mailRecords.ts'

const nearMs = 300 * 24 * 3_600_000

/** "09:05" today, "3月7日" within the year, else "2025/3/7". */
export function formatMailTime(value: number | Date | undefined, now: number | Date) {
  const date = new Date(value ?? Number.NaN)
  const today = new Date(now)
  if (!date.getTime()) return ''
  const [year, month, day] = [date.getFullYear(), date.getMonth() + 1, date.getDate()]
  if (date.toDateString() === today.toDateString()) {
    return timeOfDay(date)
  }
  const isNear = year === today.getFullYear() && Math.abs(date.getTime() - today.getTime()) < nearMs
  return isNear ? `${month}月${day}日` : `${year}/${month}/${day}`
}

/** The name in "Ann <ann@…>", or whatever there is of a sender. */
export function mailSenderName(text: string) {
  const shown = text.trim()
  const opening = shown.endsWith('>') ? shown.lastIndexOf('<') : -1
  const address = shown.slice(opening + 1, -1)
  if (opening < 0 || !address || address.includes('>')) return shown || '—'
  const name = shown.slice(0, opening).trim().replace(/^"|"$/g, '')
  return mailPersonName({ name, address }) || address
}

/** Where a mail wants its answers to go, other than to its senders. */
export function replyToTargets({ from, replyTo }: { from: MailAddress[]; replyTo: MailAddress[] }) {
  const senders = new Set(from.map(({ address }) => address.trim().toLowerCase()))
  const targets = replyTo.map(({ address }) => address.trim())
  return [...new Set(targets.filter((address) => address && !senders.has(address.toLowerCase())))]
}

export interface Pull {
  scrollTop: number
  startY: number
  currentY: number
  threshold?: number
}

/** Whether a list at its top was pulled far enough to be fetched anew. */
export const pullToRefreshReached = ({ scrollTop, startY, currentY, threshold = 56 }: Pull) =>
  scrollTop <= 2 && currentY - startY >= threshold
