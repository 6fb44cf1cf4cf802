/*
 * Builds lines greedily, one code point at a time, and measures the whole line again as it grows.
 * An empty line takes its first character unmeasured, so a very narrow width can't stall it.
 */
import type { MeasureText } from './sketchFont.ts'

const isLatin = (character = '') => /^[a-z\d]$/i.test(character)

/** Breaks one line where it gets too wide: Chinese anywhere, other words at their spaces if they can be. */
export function breakSketchLines(
  text: string,
  font: string,
  maxWidth: number,
  measure: MeasureText,
): string[] {
  const fits = (line: string) => measure(line, font) <= maxWidth
  const lines: string[] = []
  let line = ''
  for (const character of text) {
    if (!line || fits(line + character)) {
      line += character
      continue
    }
    if (character === ' ') {
      lines.push(line)
      line = ''
      continue
    }
    // Inside a Latin word the break moves back to the last space: "ab cd" plus "e" gives "ab " and
    // "cde".
    const space = isLatin(character) && isLatin(line.at(-1)) ? line.lastIndexOf(' ') : -1
    const carried = space < 0 ? '' : line.slice(space + 1)
    lines.push(line.slice(0, line.length - carried.length))
    if (carried && !fits(carried + character)) {
      lines.push(carried)
      line = character
    } else {
      line = carried + character
    }
  }
  return [...lines, line]
}
