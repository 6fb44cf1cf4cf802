/*
 * Turns the stored text of a message into plain words, the files it carries and the quote it
 * answers. A private chat is parsed as a whole; in other texts the quotes come off first, then a
 * queued batch is cut into items whose own quotes come off in turn, and each single message is
 * read as a forward or as a body with files. The exported variants with files add lines for those
 * that the words don't name. Nothing is kept between calls, but the order of the steps matters,
 * since each one reads what the step before it left.
 */
import { definedFields } from '../definedFields.ts'
import { collapseEmptyLines, isBlank, joinParagraphs } from '../text/whitespace.ts'
import { splitAttachmentBlocks } from './attachments/attachments.ts'
import { attachmentKindLabel, type KindLabel } from './attachments/chatFile.ts'
import { mediaLines } from './attachments/mediaLines.ts'
import { missingAttachmentLines } from './attachments/missingAttachments.ts'
import { type PrivateMessage, parsePrivateImMessage } from './envelopes/privateChat.ts'
import type { ChatRecord, ChatRecordItem } from './forwards/chatRecords.ts'
import { forwardAttachments, isAttachmentOnlyForward, parseForwardedImMessage } from './forwards/forwards.ts'
import { parseQueuedBatch } from './queuedBatch.ts'
import { type Quote, unwrapQuotes } from './quotes.ts'
import { wordsForPeople } from './wordsForPeople.ts'

/** A message without its markers. */
interface ReadableText {
  text: string
  /**
   * Paths from media lines come first, then attached files, then videos.
   */
  files: string[]
  /**
   * Only the first of several leading quotes.
   */
  quote?: Quote
}

export function readableMessageText(text: string, sessionId?: string): ReadableText {
  const message = sessionId ? parsePrivateImMessage(text, sessionId) : undefined
  if (message) return { text: privateImReadableText(message), files: [...message.files, ...message.videos] }
  // The batch has to be tried first, because `readOne` accepts any text.
  return readQuoting(text, (body) => readBatch(body) ?? readOne(body))
}

/**
 * Used at two levels: around the whole message, and around each batch item with `readOne`, so a
 * batch inside a batch isn't unpacked.
 */
function readQuoting(text: string, read: (body: string) => ReadableText): ReadableText {
  const { quotes, body } = unwrapQuotes(text)
  return definedFields({ ...read(body), quote: quotes[0] })
}

/**
 * An item that is only a quote gives the quote's text, so it doesn't vanish from the joined words;
 * the quote of an item with words is dropped.
 */
function readBatch(text: string): ReadableText | undefined {
  const items = parseQueuedBatch(text)?.items.map((item) => readQuoting(item, readOne))
  return (
    items && {
      text: joinParagraphs(items.map((item) => (isBlank(item.text) ? (item.quote?.text ?? '') : item.text))),
      files: items.flatMap((item) => item.files),
    }
  )
}

/**
 * A forward returns early with its body and note, so media lines are looked for only in other
 * messages. The body of a forward that is just attachments is left out, as its files are listed
 * already.
 */
function readOne(written: string): ReadableText {
  const text = wordsForPeople(written)
  const forward = parseForwardedImMessage(text)
  if (forward) {
    const body = isAttachmentOnlyForward(forward) ? '' : forward.body.trim()
    return { text: joinParagraphs([body, forward.note.trim()]), files: forwardAttachments(forward) }
  }
  const { body, files, videos } = splitAttachmentBlocks(text)
  const { rest, paths } = splitMediaPaths(withPlainMedia(body))
  return { text: rest, files: [...paths, ...files, ...videos] }
}

/** Some models present a file in bold; without its marks the line is read like any other of its kind. */
const withPlainMedia = (text: string) =>
  mediaLines(text)
    .map((part) => (part.media?.formatted ? `MEDIA:${part.media.path}\n` : part.text))
    .join('')

/** Takes out the lines that present a file of the computer. */
function splitMediaPaths(text: string) {
  const paths: string[] = []
  const lines = text.split('\n').filter((line) => {
    const path = mediaPath(line)
    if (path) paths.push(path)
    return !path
  })
  // Empty lines are collapsed only if a line was taken out; otherwise the writer's own spacing
  // stays.
  return { rest: paths.length ? collapseEmptyLines(lines.join('\n')).trim() : text.trim(), paths }
}

/**
 * Case matters in the mark. The rest must hold a slash or backslash, or end in a dot and one to
 * eight letters or digits: `MEDIA: "a.pdf"` gives `a.pdf`, `MEDIA:word` gives nothing. A returned
 * path is therefore not empty, which the caller's truth test relies on.
 */
function mediaPath(line: string): string | undefined {
  const mark = line.trim()
  if (!mark.startsWith('MEDIA:')) return undefined
  const path = mark.slice('MEDIA:'.length).trim().replace(/^["']/, '').replace(/["']$/, '').trim()
  return /[/\\]/.test(path) || /\.[A-Za-z0-9]{1,8}$/.test(path) ? path : undefined
}

/** The text of a message for use outside the transcript, with a line for each file that it doesn't name. */
export function readableMessageWithFiles(text: string, kindLabel: KindLabel, sessionId?: string): string {
  const message = readableMessageText(text, sessionId)
  const missing = missingAttachmentLines(message.text, message.files, kindLabel)
  // The quote stands in only when neither words nor file lines are left.
  return joinParagraphs([message.text, missing]) || (message.quote?.text ?? '')
}

export function readablePrivateImWithFiles(
  message: PrivateMessage,
  kindLabel: KindLabel = attachmentKindLabel,
): string {
  // Quotes are included here, so a file named in one counts as named.
  const text = privateImReadableText(message, true)
  return joinParagraphs([
    text,
    missingAttachmentLines(text, [...message.files, ...message.videos], kindLabel),
  ])
}

const privateImReadableText = ({ items, notes }: PrivateMessage, withQuote = false): string =>
  joinParagraphs([
    ...items.map((item) => imRecordItemText(item, withQuote)),
    ...notes.map(({ text }) => text),
  ])

export const imRecordItemText = (item: ChatRecordItem, withQuote = false): string =>
  wordsForPeople(item.record ? imRecordText(item.record, withQuote) : quotingText(item, item.body, withQuote))

const imRecordText = ({ items }: ChatRecord, withQuote: boolean): string =>
  joinParagraphs(
    items.map((item) => {
      // Records can be nested; the inner text takes the place of the item's body.
      const content = item.record ? imRecordText(item.record, withQuote) : item.body
      const text = quotingText(item, content, withQuote)
      // An item without text gets no sender, so no lone name is left behind.
      return item.sender && text ? `${item.sender}：${text}` : text
    }),
  )

/** The content, after its quote when that is wanted; the quote alone when there is nothing else. */
function quotingText({ quote }: ChatRecordItem, content: string, withQuote: boolean): string {
  const quoted = quote?.text ?? ''
  if (withQuote) return joinParagraphs([quoted, content])
  return isBlank(content) ? quoted : content
}
