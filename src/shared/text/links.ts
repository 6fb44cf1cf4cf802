import { withoutEnding } from './withoutEnding.ts'

/**
 * Marks and pictures that people put right behind an address: "～", "”", "👍", and a comma with the next one behind it.
 * Those that names may hold aren't among them.
 */
export const signBehindAddress = /(?![\p{ASCII}·‐-–])[\p{P}\p{S}\p{Cf}]|[,;|](?=https?:\/\/)/u

/** A web link in running text, up to the first blank, quote, "*", Chinese character or such sign. */
export const urlPattern = new RegExp(
  `https?://(?:(?!${signBehindAddress.source})[^\\s<>"'*\\p{Script=Han}])+`,
  'gu',
)

/** The distinct web links of a text, in its order. */
export function extractUrls(text: string, max = 3): string[] {
  const urls = new Set<string>()
  for (const [match] of text.matchAll(urlPattern)) {
    if (urls.size >= max) break
    const url = withoutMarksAround(match)
    if (!urls.has(url) && parseUrl(url)) urls.add(url)
  }
  return [...urls]
}

/** The link when the text is nothing else. */
export function singleUrlOf(text: string): string | undefined {
  const urls = extractUrls(text, 2)
  return isBareUrlMessage(text, urls) ? urls[0] : undefined
}

/** Whether the text is just the one link that was found in it. */
export const isBareUrlMessage = (text: string, urls: readonly string[]) =>
  urls.length === 1 && text.trim() === urls[0]

function withoutMarksAround(match: string) {
  return withoutEnding(match.slice(0, unpairedBracket(match)), '.,;:!?')
}

/** Where a bracket stands that lacks its other half: of "(密码1234)" behind an address only the first is left. */
function unpairedBracket(match: string) {
  const open: number[] = []
  for (const { 0: bracket, index } of match.matchAll(/[()[\]]/g)) {
    if ('(['.includes(bracket)) open.push(index)
    else if (open.pop() === undefined) return index
  }
  return open[0] ?? match.length
}

/** The parts of an address; nothing when the text is none. */
export function parseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base)
  } catch {
    return undefined
  }
}
