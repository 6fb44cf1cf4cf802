import { parseUrl, signBehindAddress } from './links.ts'

const closesEmphasis = new RegExp(
  `^(?:$|${signBehindAddress.source}|[([,;:!.\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}])`,
  'u',
)
const parenthesis = /[()]/g
const parenthesisOrSign = new RegExp(`[()]|${signBehindAddress.source}`, 'gu')

export const isHttpUrl = (text: string) => /^https?:$/.test(parseUrl(text)?.protocol ?? '')

/**
 * Where a bare address ends because the emphasis around it closes there, else -1. `start` is the offset of the
 * address in the source; nothing from `limit` on counts as an end.
 */
export function closingEmphasisIndex(
  source: string,
  start: number,
  urlText: string,
  limit = urlText.length,
): number {
  const searched = urlText.slice(0, limit)
  if (!/[*_~]/.test(searched)) return -1
  const opener = openingEmphasis(source, start)
  if (!opener) return -1
  for (const run of searched.matchAll(/\*+|_+|~+/g)) {
    const next = urlText.codePointAt(run.index + run[0].length)
    if (run[0] === opener && closesEmphasis.test(next === undefined ? '' : String.fromCodePoint(next))) {
      return run.index
    }
  }
  return -1
}

/** The run of "*", "_" or "~" that opens emphasis somewhere before an address. */
function openingEmphasis(source: string, start: number): string | undefined {
  let textStart = start
  while (textStart > 0 && !/[*_~`\\[\]<>/\r\n]/.test(source[textStart - 1]!)) textStart--
  const mark = source[textStart - 1]
  if (mark !== '*' && mark !== '_' && mark !== '~') return undefined
  const between = source.slice(textStart, start)
  if (between && (/^\s/.test(between) || !/[\p{L}\p{N}]/u.test(between))) return undefined
  let runStart = textStart - 1
  while (source[runStart - 1] === mark) runStart--
  const length = textStart - runStart
  if (length > 3 || (mark === '~' && length !== 2)) return undefined
  let escapeStart = runStart
  while (source[escapeStart - 1] === '\\') escapeStart--
  return (runStart - escapeStart) % 2 ? undefined : mark.repeat(length)
}

/** How much of a bare address belongs to it, where signs or emphasis follow without a space. */
export function autolinkEnd(source: string, start: number, urlText: string, limit = urlText.length): number {
  const boundary = urlText.slice(0, limit).search(signBehindAddress)
  const emphasisEnd = closingEmphasisIndex(source, start, urlText, limit)
  if (emphasisEnd >= 0 && (boundary < 0 || emphasisEnd < boundary)) return emphasisEnd
  if (boundary < 0) return urlText.length
  const run = trailingRun(urlText, boundary)
  return run && hasRun(urlText, run, boundary) ? urlText.length : boundary
}

function trailingRun(text: string, end: number) {
  const mark = text[end - 1]
  if (mark !== '*' && mark !== '_' && mark !== '~') return ''
  let start = end - 1
  while (text[start - 1] === mark) start--
  return text.slice(start, end)
}

/** Whether a run of exactly these marks follows. */
function hasRun(text: string, run: string, from: number) {
  for (let at = text.indexOf(run, from); at >= 0; at = text.indexOf(run, at)) {
    let end = at + run.length
    while (text[end] === run[0]) end++
    if (end - at === run.length) return true
    at = end
  }
  return false
}

/** The distinct web addresses of a text in their order, each ending where a reader would end it. */
export function extractLinkUrls(text: string, max = 3): string[] {
  const urls = new Set<string>()
  const scheme = /https?:\/\//gi
  const runEnds = { bare: 0, bracketed: 0 }
  while (urls.size < max) {
    const match = scheme.exec(text)
    if (!match) break
    const start = match.index
    const isAngled = text[start - 1] === '<'
    const kind = isAngled || text.startsWith('](', start - 2) ? 'bracketed' : 'bare'
    // Addresses that follow each other without a gap share one run, which is measured once.
    if (runEnds[kind] <= start) runEnds[kind] = runEnd(text, start, kind)
    const run = text.slice(start, runEnds[kind])
    const url =
      kind === 'bare' ? bareUrl(text, start, run) : isAngled ? run : run.slice(0, unmatchedParenthesis(run))
    if (url.length > match[0].length && !urls.has(url) && isHttpUrl(url)) urls.add(url)
    scheme.lastIndex = start + Math.max(url.length, match[0].length)
  }
  return [...urls]
}

/** Looks no farther than it must, since a run may hold thousands of addresses. */
function bareUrl(source: string, start: number, run: string): string {
  const near = unmatchedParenthesis(run, parenthesisOrSign)
  // Such a sign may be two units long.
  const linked = autolinkEnd(source, start, run, near + 2)
  let end = linked <= near ? linked : unmatchedParenthesis(run)
  while (end > 0 && '.,;:!?'.includes(run[end - 1]!)) end--
  return run.slice(0, end)
}

const runPatterns = { bare: /[^\s<>\]"'`,]*/y, bracketed: /[^\s<>"`]*/y }

function runEnd(text: string, start: number, kind: keyof typeof runPatterns) {
  const pattern = runPatterns[kind]
  pattern.lastIndex = start
  pattern.test(text)
  return pattern.lastIndex
}

/** Where a ")" stands that no "(" of the address opened, or another of the marks; else the length. */
function unmatchedParenthesis(text: string, marks = parenthesis): number {
  let open = 0
  for (const { 0: mark, index } of text.matchAll(marks)) {
    if (mark === '(') open++
    else if (mark !== ')' || --open < 0) return index
  }
  return text.length
}
