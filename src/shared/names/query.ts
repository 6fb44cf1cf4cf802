import { Recent } from '../Recent.ts'

/** A place in a text, in UTF-16 units; the end isn't part of it. */
export type Range = readonly [start: number, end: number]

const longestQuery = 64

const lowerCase = (text: string) => Array.from(text, (character) => character.toLowerCase()).join('')

/** The query as the relay gets it. */
export const normalizeImSearchQuery = (text: string) => lowerCase(text.trim().replace(/\s+/gu, ' '))

export function isSearchableQuery(query: string) {
  const { length } = normalizeImSearchQuery(query)
  return length > 0 && length <= longestQuery
}

/** A text without white space and in lower case, with the place of each of its characters in the original. */
interface CompactText {
  text: string
  starts: readonly number[]
  ends: readonly number[]
}

/** Some thousand names are looked through at each key. */
const compacted = new Recent<CompactText>(20_000)
const mostKeptLength = 200

export function compactSearchText(original: string): CompactText {
  const known = compacted.get(original)
  if (known) return known
  let text = ''
  const starts: number[] = []
  const ends: number[] = []
  let at = 0
  for (const character of original) {
    const end = at + character.length
    if (!/\s/u.test(character)) {
      const lower = character.toLowerCase()
      text += lower
      for (let i = 0; i < lower.length; i++) {
        starts.push(at)
        ends.push(end)
      }
    }
    at = end
  }
  const compact = { text, starts, ends }
  return original.length > mostKeptLength ? compact : compacted.set(original, compact)
}

/** What is looked for in compact texts; empty when the query is no search. */
export const searchNeedle = (query: string) => (isSearchableQuery(query) ? compactSearchText(query).text : '')

/** Where the needle stands in a text, white space between its characters included. */
export function findMatchRanges(text: string, needle: string): Range[] {
  if (!needle) return []
  const compact = compactSearchText(text)
  const ranges: Range[] = []
  let at = compact.text.indexOf(needle)
  while (at >= 0) {
    const next = at + needle.length
    ranges.push([compact.starts[at]!, compact.ends[next - 1]!])
    at = compact.text.indexOf(needle, next)
  }
  return ranges
}

export const matchRangesForQuery = (text: string, query: string) => findMatchRanges(text, searchNeedle(query))

export interface TextPiece {
  text: string
  isHit: boolean
}

/** A text cut at its hits; whole when the ranges don't fit it. */
export function highlightRanges(text: string, ranges: readonly Range[]): TextPiece[] {
  const whole = [{ text, isHit: false }]
  const pieces: TextPiece[] = []
  let at = 0
  for (const [start, end] of ranges) {
    if (start < at || end <= start || end > text.length) return whole
    if (start > at) pieces.push({ text: text.slice(at, start), isHit: false })
    pieces.push({ text: text.slice(start, end), isHit: true })
    at = end
  }
  if (at < text.length) pieces.push({ text: text.slice(at), isHit: false })
  return pieces.length > 0 ? pieces : whole
}
