import type { Answer } from '#relay/http/askRelay.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { isRecord } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'

/** The relay has delivered it. */
export const isForwardConfirmed = ({ ok }: Answer): boolean =>
  isRecord(ok) && (ok.ok === true || (typeof ok.conv === 'string' && Number.isSafeInteger(ok.seq)))

/** Nobody knows whether the relay has delivered it. */
export const isForwardOutcomeUnknown = (reply: Answer): boolean => isUncertain(reply)

/** What to tell the user; nothing when it was delivered. */
export function forwardTrouble(reply: Answer, otherwise: string, tr: Translate): string | undefined {
  if (isForwardOutcomeUnknown(reply)) return tr('转发结果未知，请保留当前页面并重试确认')
  return reply.error === undefined ? undefined : reply.error || otherwise
}
