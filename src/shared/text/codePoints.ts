/** Counts what people take for characters in plain text: a surrogate pair counts once. */
export function countCodePoints(text: string): number {
  let count = 0
  for (const _ of text) count++
  return count
}

/** The start of a text, at most so many code points long. */
export function firstCodePoints(text: string, max: number): string {
  if (text.length <= max) return text
  let end = 0
  for (let left = max; left > 0 && end < text.length; left--) end += text.codePointAt(end)! > 0xffff ? 2 : 1
  return text.slice(0, end)
}

/** The text, or its first code points and "…" when it has more. */
export function clipCodePoints(text: string, max: number): string {
  const start = firstCodePoints(text, max)
  return start === text ? text : `${start}…`
}

/** How much of a limit the trimmed text uses up. */
export function limitCounter(text: string, max: number) {
  const used = countCodePoints(text.trim())
  return { used, max, over: used > max }
}

/** How much of a limit the trimmed text uses up in UTF-16 units, as browsers count. */
export function unitLimitCounter(text: string, max: number) {
  const used = text.trim().length
  return { used, max, over: used > max }
}

/** The start of a text, at most so many UTF-16 units long, without half of a character at its end. */
export function cutToUnits(text: string, max: number): string {
  const splits = /[\ud800-\udbff]/.test(text.charAt(max - 1)) && /[\udc00-\udfff]/.test(text.charAt(max))
  return text.slice(0, splits ? max - 1 : max)
}
