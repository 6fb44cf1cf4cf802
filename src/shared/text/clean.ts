import { firstCodePoints } from './codePoints.ts'

/** A text in one line without control characters, cut to its first max code points. */
export function cleanLine(value: unknown, max: number): string | undefined {
  if (typeof value !== 'string') return
  return firstCodePoints(value.replace(/[\s\p{Cc}]+/gu, ' ').trim(), max) || undefined
}

/** A text without control characters but for its lines and tabs, cut to its first max code points. */
export function cleanBlock(value: unknown, max: number): string | undefined {
  if (typeof value !== 'string') return
  return firstCodePoints(value.replace(/(?![\t\n\r])\p{Cc}/gu, '').trim(), max) || undefined
}
