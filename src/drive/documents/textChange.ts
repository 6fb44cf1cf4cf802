import { isHighSurrogate } from '#shared/text/graphemes.ts'
/** The part of a text that was written over. */
export interface TextChange {
  from: number
  to: number
  text: string
}

/** The smallest change that makes one text of another. It never halves a character. */
export function changeBetween(before: string, after: string): TextChange {
  const shorter = Math.min(before.length, after.length)
  let from = 0
  while (from < shorter && before[from] === after[from]) from++
  if (isHighSurrogate(before, from - 1)) from--
  let end = 0
  while (end < shorter - from && before.at(-1 - end) === after.at(-1 - end)) end++
  if (end > 0 && isHighSurrogate(before, before.length - end - 1)) end--
  return { from, to: before.length - end, text: after.slice(from, after.length - end) }
}

export const changed = (before: string, { from, text, to }: TextChange) =>
  before.slice(0, from) + text + before.slice(to)

/** Where a place in a text is after a change. What comes exactly there comes behind it. */
export function placeAfter(at: number, { from, text, to }: TextChange) {
  if (at <= from) return at
  return at < to ? from + text.length : at + text.length - (to - from)
}

/**
 * The same change after another one to the same text; nothing when both write over the same letters. Of two who write
 * at one place the other comes first.
 */
function changeAfter(change: TextChange, other: TextChange): TextChange | undefined {
  const moved = other.text.length - (other.to - other.from)
  if (change.from >= other.to) return { ...change, from: change.from + moved, to: change.to + moved }
  return change.to <= other.from ? change : undefined
}

/** A text with what two people made of it at the same time; nothing when both changed the same letters. */
export function merged(before: string, mine: string, theirs: string): string | undefined {
  const change = changeAfter(changeBetween(before, mine), changeBetween(before, theirs))
  return change && changed(theirs, change)
}
