/** Counts what people take for characters in plain text: a surrogate pair counts once. */
export function countCodePoints(text: string): number {
  let count = 0
  for (const _ of text) count++
  return count
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** The text cut to so many code points, without tearing an emoji or an accented letter apart. */
export function truncateCodePoints(text: unknown, max: number): string {
  if (typeof text !== 'string') return ''
  if (text.length <= max) return text
  let kept = ''
  let room = max
  for (const { segment } of segmenter.segment(text)) {
    room -= countCodePoints(segment)
    if (room < 0) break
    kept += segment
  }
  return kept
}

/** How much of a limit the trimmed text uses up. */
export function limitCounter(text: string, max: number) {
  const used = countCodePoints(text.trim())
  return { used, max, over: used > max }
}

/** What stands on an avatar without a picture. */
export function initialOf(name: string | null | undefined): string {
  const [first] = segmenter.segment(name?.trim() ?? '')
  return first?.segment ?? '?'
}
