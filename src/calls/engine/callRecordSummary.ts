import { isRecord } from '#shared/records.ts'
import { sha256Hex } from '#shared/sha256.ts'
import { isBlank, oneLine } from '#shared/text/whitespace.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { visibleText } from '#shared/transcript/sessionMessages.ts'
import { parseTranscriptTurns, splitCallRecord } from './callRecord.ts'
import { clipText } from './callText.ts'

const mediaLink = 'MEDIA:'
const withoutMedia = (text: string) => oneLine(text.replace(/MEDIA:\S+/g, ' '))

/** A finished call in one line, for the call that follows it. */
export async function callRecordSummary(
  message: Pick<SessionMessage, 'content' | 'callDigest'>,
  limit: number,
): Promise<string> {
  const { head, lines } = splitCallRecord(visibleText(message))
  const digest = await digestOf(message.callDigest, lines)
  if (digest) return `${head} 要点:${clipText(digest, limit)}`

  const said = withoutMedia(
    lines
      .map((line) => line.trim())
      .filter((line) => !line.startsWith(mediaLink))
      .map((line) => line.replace(/^\*\*(.+?)\*\*:/, '$1:'))
      .join(' '),
  )
  const characters = [...said]
  if (!characters.length) return head
  return characters.length > limit ? `${head} …${characters.slice(-limit).join('')}` : `${head} ${said}`
}

/** What the computer made of the call's words, unless they have changed since. */
async function digestOf(value: unknown, lines: readonly string[]): Promise<string | undefined> {
  if (!isRecord(value) || value.v !== 1 || value.ok !== true) return undefined
  if (typeof value.text !== 'string' || isBlank(value.text)) return undefined
  const words = new TextEncoder().encode(normalisedTranscript(lines))
  // A page that may not compute it, as on plain http, goes by the words themselves.
  const sha = await sha256Hex(words.buffer).catch(() => '')
  return sha && sha === value.sha ? oneLine(value.text) : undefined
}

/** The form in which the computer, too, takes the hash of what was said. */
const normalisedTranscript = (lines: readonly string[]) =>
  parseTranscriptTurns(lines.join('\n'))
    .filter(({ text }) => !text.startsWith(mediaLink))
    .map(({ who, text }) => ({ who, text: withoutMedia(text) }))
    .filter(({ text }) => text)
    .map(({ who, text }) => (who ? `${who}:${text}` : text))
    .join('\n')
