import { isBlank } from '#shared/text/whitespace.ts'
import type { ChatQuoteMedia } from '#shared/transcript/forwards/chatRecords.ts'

export const quotedKinds = { image: '图片', video: '视频', file: '附件' }

const sizeInBrackets = /^\s*\(\d+(?:\.\d+)?\s*(?:[KMG]i?)?B\)$/i

/** Whether the text of a quote says nothing that its picture and name don't. */
export function repeatsMedia(quoted: string, { kind, name }: ChatQuoteMedia): boolean {
  const text = quoted.trim()
  const tag = `[${kind}]`
  if (!text || text === tag || text === `[${quotedKinds[kind]}：${name}]`) return true
  const words = text.toLowerCase().startsWith(tag) ? text.slice(tag.length).trimStart() : text
  const rest = name && words.startsWith(name) ? words.slice(name.length) : undefined
  return rest !== undefined && (isBlank(rest) || sizeInBrackets.test(rest))
}
