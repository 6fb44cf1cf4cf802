import { firstCodePoints } from './clean.ts'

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
  const end = firstCodePoints(text, max).length
  if (end === text.length) return text
  // Walking through the clusters would take quadratic time.
  return text.slice(0, segmenter.segment(text.slice(0, end + 2)).containing(end)?.index)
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
