import { countCodePoints, firstCodePoints } from './codePoints.ts'

/** Finds what a reader takes for one character. Where a browser has none, code points must do. */
const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter(undefined, { granularity: 'grapheme' }) : undefined

const firstWindow = 64

/** Counts what a reader takes for characters: an emoji with its modifiers, a flag, a letter with its accents. */
export function countGraphemes(text: string): number {
  if (!segmenter) return countCodePoints(text)
  let count = 0
  // The time of a step grows with the text that is segmented, so a long one is taken in pieces.
  for (let start = 0, size = firstWindow; start < text.length; ) {
    const end = start + size + (isHighSurrogate(text, start + size - 1) ? 1 : 0)
    const starts = Array.from(segmenter.segment(text.slice(start, end)), ({ index }) => index)
    if (end >= text.length) return count + starts.length
    // The last character of a piece may go on in the next one.
    count += starts.length - 1
    start += starts.at(-1)!
    size = starts.length > 1 ? firstWindow : size * 2
  }
  return count
}

/** What a reader takes for characters, one by one. */
export const splitGraphemes = (text: string): string[] =>
  segmenter ? Array.from(segmenter.segment(text), ({ segment }) => segment) : [...text]

export const isHighSurrogate = (text: string, at: number) => /[\ud800-\udbff]/.test(text[at] ?? '')

/** The text cut to so many code points, without tearing an emoji or an accented letter apart. */
export function truncateCodePoints(text: unknown, max: number): string {
  if (typeof text !== 'string') return ''
  const start = firstCodePoints(text, max)
  const end = start.length
  if (end === text.length || !segmenter) return start
  // Walking through the clusters would take quadratic time.
  return text.slice(0, segmenter.segment(text.slice(0, end + 2)).containing(end)?.index)
}

/** What stands on an avatar without a picture. */
export function initialOf(name: string | null | undefined): string {
  const text = name?.trim() ?? ''
  return segmenter?.segment(text).containing(0)?.segment ?? (firstCodePoints(text, 1) || '?')
}
