/*
 * Turns the stored body of a chat message into words: one-line previews, text to select and copy,
 * and lines of an exported chat. An ordinary text is taken apart in layers: result cards are split
 * off first, then mini app links in the words that are left, then location blocks, and last comes
 * the check for a forwarded record or Markdown. Other types go to the parser of their own body,
 * and a body that can't be parsed falls back to a general label or to the path of ordinary text.
 * Nothing is kept between calls.
 */
import { parseJson } from '../json.ts'
import { type MiniAppSegment, splitMiniAppLinks } from '../miniapps/shareLinks.ts'
import { isRecord } from '../records.ts'
import { type MessagePart, resultShareSummary, splitResultShares } from '../results/resultCards.ts'
import { clipCodePoints } from '../text/codePoints.ts'
import { parseLocationSegments, placesByName } from '../text/locationBlocks.ts'
import { formatPlayTime } from '../text/playTime.ts'
import type { Translate } from '../text/translate.ts'
import { isBlank, oneLine } from '../text/whitespace.ts'
import { withoutEnding } from '../text/withoutEnding.ts'
import { attachmentKindLabel } from '../transcript/attachments/chatFile.ts'
import { isMarkdownFormat } from './codeMessages.ts'
import { type FileMessageKind, fileKindOf, parseFileBody } from './fileBodies.ts'
import { renderGroupNotice } from './groupNotices.ts'
import { markdownPreview } from './markdownPreview.ts'
import { hasExpiredMedia, isMediaExpired } from './mediaExpiry.ts'
import { parseCodeBody, parseLocationBody, parseRecord } from './messageBodies.ts'
import type { ImMessage } from './messages.ts'

/**
 * A limit of 0 or less means no limit, so inner calls can ask for whole texts and leave the cut to
 * the joined line.
 */
const cut = (text: string, maxChars: number) => (maxChars > 0 ? clipCodePoints(text, maxChars) : text)

const kindTags: Record<FileMessageKind, string> = {
  voice: '[语音]',
  sticker: '[表情]',
  image: '[图片]',
  video: '[视频]',
  audio: '[音频]',
  file: '[文件]',
}

/** The word for a kind of file, as in "a quoted picture". */
export const mediaKindLabel = (kind: FileMessageKind, tr: Translate) =>
  tr(attachmentKindLabel(kind === 'audio' ? 'file' : kind))

/** A forwarded record in one line; nothing for any other text. */
function chatRecordPreview(text: string, tr: Translate): string | undefined {
  // The look at the first characters spares ordinary texts the JSON parser. An object that begins
  // with another key, or with a blank after its brace, isn't taken for a record here.
  const json = text.trimStart().startsWith('{"record') ? parseJson(text) : undefined
  const record = isRecord(json) ? json.record : undefined
  if (!isRecord(record) || !Array.isArray(record.items)) return undefined
  // With a missing or blank title only the label is left, and trimEnd takes off the blank behind
  // it.
  return `${tr('[聊天记录]')} ${typeof record.title === 'string' ? record.title.trim() : ''}`.trimEnd()
}

function plainMessagePreview(text: string, isMarkdown: boolean, maxChars: number, tr: Translate): string {
  const record = chatRecordPreview(text, tr)
  if (record !== undefined) return cut(record, maxChars)
  // Only records and Markdown are cut to the limit; a plain text comes back whole, line breaks
  // included, whatever maxChars is.
  return isMarkdown ? markdownPreview(text, maxChars) : text
}

const partsOf = (body: string) =>
  splitResultShares(body).flatMap((part): (MessagePart | MiniAppSegment)[] =>
    part.type === 'result' ? [part] : splitMiniAppLinks(part.text),
  )

/** What a text says that has cards in it: these by their titles, the words as `read` has them. */
function withCardTitles(parts: ReturnType<typeof partsOf>, read: (text: string) => string, tr: Translate) {
  // The language is read off the translator: when the Chinese word comes back unchanged, the cards
  // get Chinese labels.
  const isEnglish = tr('成果') !== '成果'
  return parts.map((part) => {
    if (part.type === 'text') return read(part.text)
    return part.type === 'result'
      ? resultShareSummary(part.share, isEnglish)
      : `${isEnglish ? '[Mini app]' : '[小程序]'} ${part.title ?? ''}`.trimEnd()
  })
}

/** The text of a message in one line. That of a person without cards in it stays as it is. */
export function messagePreviewText(body: string, isMarkdown: boolean, tr: Translate, maxChars = 0): string {
  const parts = partsOf(body)
  if (parts.some(({ type }) => type !== 'text')) {
    // The words between cards go through this function again, so that location blocks in them get
    // their labels too. They are asked for without a limit, as only the joined line is cut.
    const texts = withCardTitles(parts, (text) => messagePreviewText(text, isMarkdown, tr), tr)
    return cut(oneLine(texts.join(' ')), maxChars)
  }
  const segments = parseLocationSegments(body)
  // Without a location block the body itself is used, not the joined segments, which keeps the
  // line breaks that oneLine would take away.
  if (segments.every(({ type }) => type === 'text'))
    return plainMessagePreview(body, isMarkdown, maxChars, tr)
  const texts = segments.map((segment) => {
    if (segment.type === 'text') return plainMessagePreview(segment.text, isMarkdown, 0, tr)
    const { address, lat, lng, name } = segment.location
    // The first one that is defined is shown: the name, then the address, then the bare
    // coordinates, as in "31.2, 121.5".
    return `[${tr('位置')}] ${name ?? address ?? `${lat}, ${lng}`}`
  })
  return cut(oneLine(texts.join(' ')), maxChars)
}

type Shown = Pick<ImMessage, 'body' | 'type'>

/** A file message in the list of chats. */
export function fileMessagePreview(message: Shown, tr: Translate, now = Date.now()): string {
  if (hasExpiredMedia(message, now)) return tr('文件已过期')
  const file = parseFileBody(message.body)
  return tr(kindTags[file ? fileKindOf(file) : 'file'])
}

/** A message in one line, as it stands in a forwarded record and wherever a file's name helps. */
export function recordItemPreview(
  item: Shown & Partial<Pick<ImMessage, 'agent' | 'senderBot'>>,
  tr: Translate,
  now = Date.now(),
): string {
  const { agent, body, senderBot, type } = item
  if (type === 'file') {
    if (isMediaExpired(item, now)) return tr('文件已过期')
    const file = parseFileBody(body, tr)
    const kind = file ? fileKindOf(file) : 'file'
    // Only the plain kind shows its name, so report.pdf becomes "[report.pdf]", while a picture or
    // a voice message keeps the label of its kind.
    return file && kind === 'file' ? `[${file.name}]` : tr(kindTags[kind])
  }
  if (type === 'code') return isMarkdownFormat(parseCodeBody(body)?.lang ?? '') ? '[Markdown]' : tr('[代码]')
  if (type === 'location') return `${tr('[位置]')} ${parseLocationBody(body)?.name ?? ''}`.trimEnd()
  if (type === 'record') return tr('[聊天记录]')
  // Only what an agent or a bot sent is read as Markdown; asterisks that a person typed stay as
  // they are.
  return messagePreviewText(body, Boolean(agent || senderBot), tr)
}

/** What can be selected and copied of a message; nothing where there are no words. */
export function selectableMessageText({ body, type }: Shown): { text: string; code: boolean } | undefined {
  if (type !== 'text' && type !== 'code') return undefined
  const code = type === 'code'
  // A code body that can't be parsed is offered just as it is stored, so there is still something
  // to copy.
  const text = (code && parseCodeBody(body)?.code) || body
  return isBlank(text) ? undefined : { text, code }
}

/** A message as a line of an exported chat. */
export function messageExportLine(
  message: ImMessage,
  nameOf: (account: string) => string,
  tr: Translate,
): string {
  const { agent, at, sender } = message
  // An agent's message already carries the name to show as its sender; for the others the account
  // is looked up.
  const name = agent ? sender : nameOf(sender)
  return `[${new Date(at).toLocaleString()}] ${name}: ${exportedContent(message, nameOf, tr)}`
}

/**
 * The order of the checks carries the fallbacks. A location, file or code body that can't be
 * parsed gets no label and runs on to the text path at the end, whereas an unreadable record keeps
 * its label and only lacks the title.
 */
function exportedContent({ body, type }: Shown, nameOf: (account: string) => string, tr: Translate): string {
  if (type === 'system') return `${tr('[系统]')} ${renderGroupNotice(body, nameOf)}`
  const place = type === 'location' ? parseLocationBody(body) : undefined
  if (place) {
    const { address, lat, lng, name } = place
    // Five decimals are written, so 31.230416 becomes 31.23042.
    const coordinates = `${lat.toFixed(5)}, ${lng.toFixed(5)}`
    // The filter leaves out a missing or empty name or address, so that no separator stands alone.
    return `${tr('[位置]')} ${[name, address, coordinates].filter(Boolean).join(' · ')}`
  }
  if (type === 'revoked') return tr('[已撤回]')
  const file = type === 'file' ? parseFileBody(body, tr) : undefined
  if (file?.voice) return `[${tr('语音')} ${formatPlayTime(file.durationMs ?? 0)}]`
  if (file) return `${tr('[文件]')} ${file.name}`
  const code = type === 'code' ? parseCodeBody(body) : undefined
  if (code) return `[${tr('代码')} ${code.lang ?? ''}]\n${code.code}`
  if (type === 'record') return `${tr('[聊天记录]')} ${parseRecord(body, tr)?.title ?? ''}`.trimEnd()
  // Unlike a preview, an export gives each card a line of its own. The parts are joined by line
  // breaks, so one that already ends a piece of text is taken off first.
  const parts = partsOf(body)
  return parts.some(({ type }) => type !== 'text')
    ? withCardTitles(parts, (text) => withoutEnding(placesByName(text), '\n'), tr).join('\n')
    : placesByName(body)
}
