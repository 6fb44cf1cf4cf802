import { countCodePoints } from './measure.ts'

const firstWindow = 64

let segmenter: Intl.Segmenter | undefined

/** Counts what a reader takes for characters: an emoji with its modifiers, a flag, a letter with its accents. */
export function countGraphemes(text: string): number {
  try {
    segmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  } catch {
    return countCodePoints(text)
  }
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

const isHighSurrogate = (text: string, at: number) => /[\ud800-\udbff]/.test(text[at] ?? '')
