import { isRecord } from '#shared/records.ts'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { parsePrivateImMessage } from '#shared/transcript/envelopes/privateChat.ts'
import { readablePrivateImWithFiles } from '#shared/transcript/readableText.ts'

/** One line of the newest message that says something; `session` is what a computer tells of one. */
export function lastMessagePreview(session: unknown, max = 120): string {
  const messages = isRecord(session) && Array.isArray(session.messages) ? session.messages : []
  for (const message of [...messages].reverse()) {
    const line = isRecord(message) ? plainLine(textsOf(message).join(' ')) : ''
    if (!line) continue
    const start = firstCodePoints(line, max)
    return start === line ? line : `${start}…`
  }
  return ''
}

function textsOf({ id, role, content }: Record<string, unknown>): string[] {
  const parts: unknown[] = Array.isArray(content) ? content : [{ type: 'text', text: content }]
  const texts = parts.flatMap((part) =>
    isRecord(part) && part.type === 'text' && typeof part.text === 'string' ? [part.text] : [],
  )
  return role === 'user' && typeof id === 'string' ? texts.map((text) => shownText(text, id)) : texts
}

/** A message that came from a private chat shows what was written there. */
function shownText(text: string, messageId: string) {
  const message = parsePrivateImMessage(text, messageId)
  return message ? readablePrivateImWithFiles(message) : text
}

const plainLine = (text: string) =>
  oneLine(text)
    .replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replace(/\*\*|__|`/g, '')
    .replace(/(^|\s)#{1,6} +/g, '$1')
    .replace(/(^|\s)-\s+/g, '$1')
    .trim()
