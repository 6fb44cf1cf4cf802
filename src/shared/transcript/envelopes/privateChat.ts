/*
 * Turns the raw text of a private chat message into the items, attachment references and notes
 * that a chat view shows. The envelope comes off first, then a forwarded record at the start is
 * read, then the attachment blocks and notes are taken from what is left. Placeholder messages are
 * blanked last and in place, because that step has to see the finished items, nested ones
 * included.
 */
import { type AttachmentNote, parseAttachmentNotes } from '../attachments/attachmentNotes.ts'
import {
  attachmentDisplayName,
  imFileRefId,
  imRefOf,
  imVideoRefId,
  splitAttachmentBlocks,
} from '../attachments/attachments.ts'
import { splitImParts } from '../forwards/chatParts.ts'
import { type ChatRecordItem, parseImRecordBlock } from '../forwards/chatRecords.ts'
import { unwrapPrivateImText } from './privateSession.ts'

/** A message of a private chat as people see it. */
export interface PrivateMessage {
  items: ChatRecordItem[]
  files: string[]
  videos: string[]
  notes: AttachmentNote[]
}

export function parsePrivateImMessage(text: string, sessionId: string): PrivateMessage | undefined {
  const payload = unwrapPrivateImText(text, sessionId)?.body
  if (payload === undefined) return undefined
  const block = parseImRecordBlock(text, sessionId)
  const { body, files, videos } = splitAttachmentBlocks(block ? block.tail : payload)
  // One reference of another form turns the whole payload back into a single plain message with
  // nothing listed, so the text the user wrote stays visible.
  if (!files.every(imFileRefId) || !videos.every(imVideoRefId)) {
    return { items: [{ body: payload }], files: [], videos: [], notes: [] }
  }

  // Text behind a record is not split into parts. It only loses the line break that kept it apart
  // from the record. Either way there is at least one part, which the assertion on the last one
  // relies on.
  const parts = block ? [{ body: body.replace(/^\n/, '') }] : splitImParts(body)
  const last = parts.at(-1)!
  const { body: lastBody, notes } = parseAttachmentNotes(last.body)
  // Top-level messages lose their sender and time, while those nested in a record keep them. An
  // empty last message is dropped only behind a record, so the list never ends up empty.
  const items: ChatRecordItem[] = [
    ...(block?.messages ?? []).map(({ sender: _, at: __, ...item }) => item),
    ...parts.slice(0, -1),
    ...(block && !lastBody ? [] : [{ ...last, body: lastBody }]),
  ]
  blankPlaceholders(items, [...files, ...videos])
  return { items, files, videos, notes }
}

/**
 * Parts cut from plain text have no type, hence the undefined.
 */
const placeholderTypes = new Set([undefined, 'file', 'image', 'video', 'voice'])

/**
 * A message that only stands for an attachment is emptied, because the list of attachments shows it. That holds
 * when there are as many such messages as attachments of the name, those that are merely quoted aside.
 */
function blankPlaceholders(items: readonly ChatRecordItem[], refs: readonly string[]) {
  const all = allItems(items)
  const quoted = countBy(
    all.flatMap(({ quote }) => (quote?.media?.fileId ? [`${quote.media.fileId} ${quote.media.name}`] : [])),
  )
  // Each quote uses up one reference with the same id and name. With one quote of a file and two
  // references to it, the first counts as quoted and the second as listed.
  const listed = refs.filter((ref) => {
    const { fileId, name } = imRefOf(ref)!
    const key = `${fileId} ${name}`
    const left = quoted.get(key) ?? 0
    if (left) quoted.set(key, left - 1)
    return !left
  })
  const attachments = countBy(listed.map(attachmentDisplayName))
  const placeholders = all.filter(
    ({ type, body }) => placeholderTypes.has(type) && /^\[附件：.*\]$/s.test(body),
  )
  const nameOf = ({ body }: ChatRecordItem) => body.slice('[附件：'.length, -1)
  const stands = countBy(placeholders.map(nameOf))
  for (const item of placeholders) {
    const name = nameOf(item)
    // Two placeholders for a.png with only one listed attachment of that name both keep their
    // text, since nothing tells which of them it belongs to.
    if (stands.get(name) === attachments.get(name)) item.body = ''
  }
}

const allItems = (items: readonly ChatRecordItem[]): ChatRecordItem[] =>
  items.flatMap((item) => [item, ...allItems(item.record?.items ?? [])])

function countBy(names: readonly string[]) {
  const counts = new Map<string, number>()
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  return counts
}
