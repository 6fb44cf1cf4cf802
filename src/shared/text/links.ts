/** A web link in running text, up to the first blank, quote, "*", Chinese character or Chinese mark. */
export const urlPattern = /https?:\/\/[^\s<>"'*\u4e00-\u9fff（）【】《》「」『』，。；：！？、]+/g

/** Marks that end a sentence rather than a link. */
const trailing = new Set('.,;:!?)、。）】」』')

/** The distinct web links of a text, in its order. */
export function extractUrls(text: string, max = 3): string[] {
  const urls = new Set<string>()
  for (const [match] of text.matchAll(urlPattern)) {
    if (urls.size >= max) break
    const url = withoutTrailingMarks(match)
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

function withoutTrailingMarks(text: string) {
  let end = text.length
  while (end > 0 && trailing.has(text[end - 1]!)) end--
  return text.slice(0, end)
}

/** The parts of an address; nothing when the text is none. */
export function parseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base)
  } catch {
    return undefined
  }
}
