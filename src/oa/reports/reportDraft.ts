import { limitCounter } from '#shared/text/codePoints.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import type { Written } from '../papers/sendOnce.ts'

export const titleLimit = 64
export const bodyLimit = 12_000

/** Whether a report can be sent as it is; a new one may go without a title. */
export function isWritten({ body, title }: Written, needsTitle = false) {
  const text = limitCounter(body, bodyLimit)
  const head = limitCounter(title, titleLimit)
  return text.used > 0 && !text.over && !head.over && (!needsTitle || head.used > 0)
}

export const beginDraft = (original: Written, kind?: string): PaperDraft => ({ ...original, original, kind })
