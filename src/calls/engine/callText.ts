import { countCodePoints, firstCodePoints } from '#shared/text/codePoints.ts'
import { oneLine } from '#shared/text/whitespace.ts'

/** One line without characters that nobody sees or hears. */
export const cleanCallText = (text: string) =>
  oneLine(text.replace(/\p{Cf}/gu, '').replace(/(?![\u0080-\u009f])\p{Cc}/gu, ' '))

/** The text, or its start and "…", together so many code points long. */
export const clipText = (text: string, max: number) =>
  countCodePoints(text) <= max ? text : `${firstCodePoints(text, Math.max(1, max - 1))}…`
