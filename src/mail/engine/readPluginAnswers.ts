/*
 * Turns the untyped answers of the phone's mail plug-in into typed records. `readPluginAnswer`
 * picks a reader by method, and that reader checks each field by itself: unusable optional fields
 * are left out, numbers and texts get a fallback, and texts for display are cut and rid of
 * direction marks. A record that lacks what identifies it becomes undefined, which drops a row
 * from its list but makes a single message or file fail as a protocol error.
 */
import { definedFields } from '#shared/definedFields.ts'
import { countOf, fieldsOf, filledText, finiteNumber, isCount, isRecord, readRows } from '#shared/records.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { withoutInvisible } from '#shared/text/invisible.ts'
import type { MailHtmlBody } from '../html/prepareMailHtml.ts'
import type { MailCommands } from './MailBackend.ts'
import { MailDirectError } from './MailDirectError.ts'
import type { RemoteMethod } from './MailRoute.ts'
import type {
  MailAddress,
  MailAttachment,
  MailAttachmentFile,
  MailboxInfo,
  MailMessage,
  MailMessageRef,
  MailMessageSummary,
  MailOutboxEntry,
  MailSendResult,
} from './mailRecords.ts'

/**
 * Counted in UTF-16 units, as `slice` does, not in bytes.
 */
const lineMaxLength = 4096
export const bodyMaxLength = 2_097_152

export const textUpTo = (value: unknown, max = lineMaxLength) =>
  typeof value === 'string' ? value.slice(0, max) : ''

/** Subjects, names and the like, as anybody may have written them. */
export const lineOf = (value: unknown) => withoutDirectionMarks(textUpTo(value))

/** The address stands at the end: no name, however long, pushes it out. */
const senderOf = (value: unknown) =>
  typeof value === 'string' ? withoutInvisible(value).slice(-lineMaxLength) : ''

/**
 * Returns the matching constant instead of the value, which gives the caller the narrow type
 * without a cast.
 */
function oneOf<const Known extends string>(value: unknown, ...known: Known[]): Known | undefined {
  return known.find((one) => one === value)
}

/**
 * A message can be named only by all three fields together, so one missing or malformed field
 * rejects the whole record. The other fields are passed on unchecked, and the callers have to read
 * them one by one.
 */
function readPlace(value: unknown): (MailMessageRef & Record<string, unknown>) | undefined {
  const fields = fieldsOf(value)
  const { uid, uidValidity, mailbox } = fields
  const isPlace = isCount(uid) && isCount(uidValidity) && typeof mailbox === 'string'
  return isPlace ? { ...fields, uid, uidValidity, mailbox } : undefined
}

function readMailbox(value: unknown): MailboxInfo | undefined {
  const { path, count, unread, uidValidity, lastSuccessAt } = fieldsOf(value)
  const name = filledText(path)
  // The path is the only field a mailbox can't do without. An empty one makes the whole expression
  // undefined, while unusable counts don't cost the row.
  return (
    (name && {
      ...{ path: name, count: countOf(count), unread: countOf(unread), uidValidity: countOf(uidValidity) },
      ...definedFields({ lastSuccessAt: finiteNumber(lastSuccessAt) }),
    }) ||
    undefined
  )
}

function readSummary(value: unknown): MailMessageSummary | undefined {
  const row = readPlace(value)
  if (!row) return undefined
  const { mailbox, uid, uidValidity, subject, from, to, sentAt, internalDate, size, snippet, unread } = row
  // Only a literal true counts as unread; 1 or "true" means read. The snippet is cut but keeps its
  // direction marks, as the text of a mail does.
  return {
    ...{ mailbox, uid, uidValidity },
    ...{ subject: lineOf(subject), from: senderOf(from), to: lineOf(to) },
    ...definedFields({ sentAt: finiteNumber(sentAt), internalDate: finiteNumber(internalDate) }),
    ...{ size: countOf(size), snippet: textUpTo(snippet), unread: unread === true },
  }
}

/**
 * A person without a name is kept with an empty one; without an address the entry is dropped.
 */
function readAddress(value: unknown): MailAddress | undefined {
  const { name, address } = fieldsOf(value)
  return (filledText(address) && { name: lineOf(name), address: lineOf(address) }) || undefined
}

/**
 * Without an HTML string the message simply has no `html` and still shows its text.
 */
function readHtml(value: unknown): MailHtmlBody | undefined {
  if (!isRecord(value) || typeof value.html !== 'string') return undefined
  const { html, remoteUrls, blockedRemote, phoneImages } = value
  return {
    html: textUpTo(html, bodyMaxLength),
    remoteUrls: Array.isArray(remoteUrls) ? remoteUrls.map((url) => textUpTo(url)) : [],
    blockedRemote: countOf(blockedRemote),
    phoneImages: phoneImages === true,
  }
}

/**
 * The index is what tells attachments apart, so it has to be a valid count, and 0 is one. A name
 * that is empty after cleaning becomes "attachment".
 */
function readAttachment(value: unknown): MailAttachment | undefined {
  const { index, filename, contentType, size, inline, contentId } = fieldsOf(value)
  if (!isCount(index)) return undefined
  return {
    index,
    filename: lineOf(filename) || 'attachment',
    contentType: textUpTo(contentType) || 'application/octet-stream',
    size: countOf(size),
    inline: inline === true,
    ...definedFields({ contentId: filledText(contentId) }),
  }
}

export function readMessage(value: unknown): MailMessage | undefined {
  const mail = readPlace(value)
  if (!mail) return undefined
  const { mailbox, uid, uidValidity, subject, date, messageId, text, unread, size } = mail
  return {
    ...{ mailbox, uid, uidValidity, subject: lineOf(subject) },
    from: readRows(mail.from, readAddress),
    to: readRows(mail.to, readAddress),
    cc: readRows(mail.cc, readAddress),
    replyTo: readRows(mail.replyTo, readAddress),
    ...definedFields({ date: finiteNumber(date), html: readHtml(mail.html) }),
    ...{ messageId: textUpTo(messageId), text: textUpTo(text, bodyMaxLength) },
    attachments: readRows(mail.attachments, readAttachment),
    ...{ unread: unread === true, size: countOf(size) },
  }
}

function readFile(value: unknown): MailAttachmentFile | undefined {
  const { filename, contentType, size, base64 } = fieldsOf(value)
  // An empty string passes, as a file may have no content. The data isn't cut to a length like
  // other texts, since a shortened file would be damaged.
  if (typeof base64 !== 'string') return undefined
  return {
    filename: lineOf(filename) || 'attachment',
    contentType: textUpTo(contentType) || 'application/octet-stream',
    size: countOf(size),
    base64,
  }
}

/**
 * This reader always gives a record. Even an answer with no usable field becomes an outcome of
 * "unknown" instead of an error that could look like a failed send.
 */
function readSendResult(value: unknown): MailSendResult {
  const { outcome, outboxId, sentCopy, message } = fieldsOf(value)
  return {
    // What can't be understood may have been sent.
    outcome: oneOf(outcome, 'sent', 'failed') ?? 'unknown',
    ...definedFields({
      outboxId: filledText(outboxId),
      sentCopy: oneOf(sentCopy, 'pending', 'saved'),
      message: filledText(message),
    }),
  }
}

/**
 * Unlike a send result, an entry with an unfamiliar state is dropped; "unknown" counts only if the
 * plug-in says so itself.
 */
function readOutboxEntry(value: unknown): MailOutboxEntry | undefined {
  const { id, subject, state, sentCopy, detail } = fieldsOf(value)
  const [name, reached] = [filledText(id), oneOf(state, 'sending', 'sent', 'failed', 'unknown')]
  if (!name || !reached) return undefined
  const more = { sentCopy: oneOf(sentCopy, 'pending', 'saved'), detail: filledText(detail) }
  return { id: name, subject: lineOf(subject), state: reached, ...definedFields(more) }
}

/**
 * Each remote method needs its reader here, so a method added to `RemoteMethod` without one
 * doesn't compile.
 */
type Readers = { [Method in RemoteMethod]: (value: unknown) => MailCommands[Method][1] | undefined }

const readers: Readers = {
  'mail.mailboxes': (value) => ({ mailboxes: readRows(fieldsOf(value).mailboxes, readMailbox) }),
  'mail.messages': (value) => ({
    messages: readRows(fieldsOf(value).messages, readSummary),
    ...definedFields({ nextCursor: filledText(fieldsOf(value).nextCursor) }),
  }),
  'mail.sync': fieldsOf,
  'mail.message'(value) {
    // A message without a valid place stays undefined and so reaches the error in
    // `readPluginAnswer`, instead of becoming a record with an empty message.
    const message = readMessage(fieldsOf(value).message)
    return message && { message }
  },
  'mail.attachment': readFile,
  'mail.send': readSendResult,
  'mail.outbox': (value) => ({ outbox: readRows(fieldsOf(value).outbox, readOutboxEntry) }),
  'mail.sentRetry': (value) => ({ saved: fieldsOf(value).saved === true }),
}

/** What the phone's mail plug-in has answered, as a clean record. */
export function readPluginAnswer<Method extends RemoteMethod>(
  method: Method,
  value: unknown,
): MailCommands[Method][1] {
  const answer = readers[method](value)
  // Only undefined is an invalid answer: an empty list of mailboxes or `saved: false` passes,
  // while an attachment without its data ends here.
  if (answer === undefined) throw new MailDirectError('PROTOCOL_ERROR', 'Mail answer is invalid')
  return answer
}
