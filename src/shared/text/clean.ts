/** The first so many code points of a text. */
export const firstCodePoints = (text: string, max: number) =>
  text.length <= max
    ? text
    : Array.from(text.slice(0, 2 * max))
        .slice(0, max)
        .join('')

/** A text in one line without control characters, cut to its first max code points. */
export function cleanLine(value: unknown, max: number): string | undefined {
  if (typeof value !== 'string') return
  return firstCodePoints(value.replace(/[\s\p{Cc}]+/gu, ' ').trim(), max) || undefined
}

/** The same for a text whose lines and tabs matter. */
export function cleanBlock(value: unknown, max: number): string | undefined {
  if (typeof value !== 'string') return
  return firstCodePoints(value.replace(/(?![\t\n\r])\p{Cc}/gu, '').trim(), max) || undefined
}
