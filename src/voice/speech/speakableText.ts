import { autolinkEnd } from '#shared/text/autolinks.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

/** What is removed from a message, or takes its place, before it is read; in this order. */
const replacements: readonly [RegExp, string][] = [
  // Where a file lies that the reply presents.
  [/^[ \t]*(?:\*\*|__)?MEDIA:.*$/gim, ''],
  // Lines and columns of tables.
  [/^[ \t]*(?:\|[ \t]*)?(?::?-{2,}:?[ \t]*\|[ \t]*)+$/gm, '\n'],
  [/\|/g, ','],
  // Headings, quotes and lists.
  [/^[ \t]*#{1,6}[ \t]+/gm, ''],
  [/^[ \t]*>[ \t]?/gm, ''],
  [/^[ \t]*(?:[-*+]|\d{1,3}[.)])(?:[ \t]*\[[ xX]\])?[ \t]+/gm, ''],
  // "2*3cm*4" and "138****8000" are no emphasis.
  [/([\d\p{L}])\*+(?=\d)/gu, '$1 '],
  [/[*_`]|~~+/g, ''],
  // Pictures and signs that nobody can pronounce.
  [/[\p{So}\u2190-\u27ff\u2900-\u2bff\u2e00-\u2e7f\u{1f000}-\u{10ffff}]|\ufe0f|\u20e3/gu, ''],
  [/(?!\n)[\p{Cc}\p{Cf}]/gu, ''],
  [/[^\S\n]+/g, ' '],
  [/\n{3,}/g, '\n\n'],
]

/** The words of a message as one would read them out; empty when there are none. */
export function cleanTextForSpeech(text: string): string {
  const prose = withoutTags(withoutCode(text.replace(/\r\n?/g, '\n')))
  const words = withoutAddresses(withoutTargets(withoutTargets(prose, '!['), '['))
  return replacements.reduce((rest, [pattern, words]) => rest.replace(pattern, words), words).trim()
}

function withoutCode(text: string) {
  let fence: string | undefined
  const isProse = (line: string) => {
    const [, run] = /^[ \t]*(`{3,}|~{3,})/.exec(line) ?? []
    if (!run) return fence === undefined
    if (fence === undefined) fence = run[0]
    else if (run[0] === fence && line.trim() === run) fence = undefined
    return false
  }
  return text.split('\n').filter(isProse).join('\n')
}

function withoutTags(text: string) {
  return text
    .split('\n')
    .map((line) => {
      // Behind the last ">" no tag can end: looking there for each "<" would take for ever.
      const end = line.lastIndexOf('>') + 1
      return line.slice(0, end).replace(/<\/?[A-Za-z][^>]*>?/g, ' ') + line.slice(end)
    })
    .join('\n')
}

/** Leaves the words of links, or of pictures with "![". One pass, however many brackets somebody sends. */
function withoutTargets(text: string, opener: '[' | '![') {
  let spoken = ''
  let from = 0
  let targetEnd = 0
  let lineEnd = 0
  const next = (mark: string, at: number) => (text.indexOf(mark, at) + 1 || text.length + 1) - 1
  for (let close = text.indexOf(']('); close >= 0; close = text.indexOf('](', close + 1)) {
    const target = close + 2
    if (targetEnd < target) targetEnd = next(')', target)
    if (lineEnd < target) lineEnd = next('\n', target)
    const start = Math.max(from, text.lastIndexOf(']', close - 1) + 1)
    const open = start + text.slice(start, close).indexOf(opener)
    const words = text.slice(open + opener.length, close)
    if (close < from || open < start || (opener === '[' && !words) || targetEnd >= lineEnd) continue
    spoken += text.slice(from, open) + words
    from = targetEnd + 1
  }
  return spoken + text.slice(from)
}

/** An address ends where one would end it by eye; no run of characters is gone through farther than this. */
const longestAddress = 2000

function withoutAddresses(text: string) {
  const address = /https?:\/\/[^\s)\]]*/gi
  let spoken = ''
  let from = 0
  for (let found = address.exec(text); found; found = address.exec(text)) {
    const near = found[0].slice(0, longestAddress)
    const end = autolinkEnd(text, found.index, near)
    const length = end < near.length ? Math.max(end, near.indexOf('//') + 2) : found[0].length
    spoken += `${text.slice(from, found.index)} `
    from = found.index + length
    address.lastIndex = from
  }
  return spoken + text.slice(from)
}

const sentenceMarks = new Set([...'。！？；!?;\n'])
const restIsLeftOut = ',后面的内容从略。'

/** Cuts what is to be read into pieces, each at the end of a sentence where there is one. */
export function splitForSpeech(text: string, longest = 4000, most = 3): string[] {
  const chars = [...cleanTextForSpeech(text)]
  const pieces: string[] = []
  let at = 0
  while (at < chars.length && pieces.length < most) {
    const end = at + longest >= chars.length ? chars.length : sentenceEnd(chars, at, longest)
    const piece = chars.slice(at, end).join('').trim()
    if (piece) pieces.push(piece)
    at = end
    while (at < chars.length && !chars[at]!.trim()) at++
  }
  const last = pieces.pop()
  if (last === undefined) return []
  return [
    ...pieces,
    at < chars.length ? withoutEnding(last, '。！？；!?;,、 \t\r\n\u3000') + restIsLeftOut : last,
  ]
}

/** Behind the last mark in the second half of the piece, else at its full length. */
function sentenceEnd(chars: readonly string[], from: number, longest: number) {
  for (let at = from + longest - 1; at >= from + Math.floor(longest / 2); at--)
    if (sentenceMarks.has(chars[at]!)) return at + 1
  return from + longest
}
