import { resultTextMaxChars } from '#shared/results/limits.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'

/** How much of a chat message can be quoted, in code points. */
export const quoteLimitIm = 120
/** A quote to an assistant is cut there, in UTF-16 units. */
const quoteLimit = 200

export interface QuoteProblem {
  /** Translated and filled in by whoever shows it. */
  text: string
  n?: number
}

const tooLong = (n: number): QuoteProblem => ({ text: '请缩短选区，引用上限为 {n} 字', n })

/** Why a selection can't be quoted. With a limit it is one of the chats. */
export function quoteProblem(text: string, limit?: number): QuoteProblem | undefined {
  if (limit !== undefined) return countCodePoints(text) > limit ? tooLong(limit) : undefined
  if (text.length > quoteLimit) return tooLong(quoteLimit)
  return text.split('\n').includes('---') ? { text: '选区包含引用分隔线，请重新选择' } : undefined
}

export const isResultText = (text: string) =>
  text.trim() !== '' && countCodePoints(text) <= resultTextMaxChars
