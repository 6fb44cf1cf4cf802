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
    const piece = text.slice(start, start + size)
    const starts = Array.from(segmenter.segment(piece), ({ index }) => index)
    const isLast = start + size >= text.length
    // The last character of a piece may go on in the next one.
    const whole = isLast ? starts.length : starts.length - 1
    count += whole
    start += isLast ? piece.length : starts[whole]!
    size = whole ? firstWindow : size * 2
  }
  return count
}
