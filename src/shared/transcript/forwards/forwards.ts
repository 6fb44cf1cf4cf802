/*
 * Writes a forwarded chat message as plain text and reads that text back into its fields.
 * formatImForward lays out a header line, the body between two fence lines and then the note;
 * parseForwardedImMessage takes the same layout apart from the outside in: attachment blocks,
 * trailing references, header, then body and note. Both directions share the constants below, so
 * changing one character of them makes texts that were stored earlier fail to parse.
 * rebuildForward sends a parsed forward through the formatter again with another note.
 */
import {
  attachmentDisplayName,
  distinctRefs,
  escapeAttachmentHeaders,
  formatAttachmentBlocks,
  formatImFileRef,
  imVideoRefId,
  imVideoRefName,
  inlineName,
  splitAttachmentBlocks,
} from '../attachments/attachments.ts'
import { isImageName } from '../attachments/chatFile.ts'

const opening = '【IM 转发】'
const origins = ' 从 IM 转来一条消息 —— 来自 '
const senders = ',发送者:'
const fence = '"""'
const noBody = '(空消息)'
const noNote = '(没有附言 —— 按消息内容自行判断并处理。)'
/**
 * Holds the forwarder's name, so splitNote finds the note only with the same name that the header
 * gave.
 */
const noteAfter = (from: string) => `${from} 附言:`

interface ForwardText {
  from: string
  origin: string
  sender: string
  body: string
  note?: string
  attachments?: readonly string[]
}

interface ForwardRecordItem {
  who: string
  text: string
}

/** Several chat messages that were forwarded as one. */
interface ForwardRecord {
  title: string
  count: number
  unit: string
  items: ForwardRecordItem[]
}

interface ForwardOrigin {
  kind: 'dm' | 'group' | 'other'
  name: string
}

/** A chat message that somebody forwarded into the conversation with an assistant. */
export interface Forward {
  from: string
  origin: string
  originKind: ForwardOrigin['kind']
  originName: string
  sender: string
  body: string
  note: string
  attachments: string[]
  /** Photos and videos that follow the text without a heading. */
  trailing: string[]
  record?: ForwardRecord
}

export function formatImForward({ from, origin, sender, body, note, attachments = [] }: ForwardText): string {
  const forwarder = inlineName(from)
  // A note that is missing or blank becomes '' here, and the last line then carries the noNote
  // sentence that splitNote looks for.
  const words = escapeAttachmentHeaders(note?.trim() ?? '')
  const text = [
    `${opening}${forwarder}${origins}${inlineName(origin)}${senders}${inlineName(sender)}:`,
    fence,
    escapeAttachmentHeaders(body.trim()) || noBody,
    fence,
    words ? noteAfter(forwarder) + words : noNote,
  ].join('\n')
  return formatAttachmentBlocks(text, distinctRefs(attachments))
}

const appendLines = (text: string, lines: readonly string[]) =>
  lines.length ? `${text}\n\n${lines.join('\n')}` : text

export function parseForwardedImMessage(text: string): Forward | undefined {
  const whole = text.trimStart()
  if (!whole.startsWith(opening)) return undefined
  const split = splitAttachmentBlocks(whole)
  // Has to happen before the note is read: the note runs to the end of the text and would swallow
  // these references.
  const { body: message, trailing } = splitTrailingRefs(split.body)

  const headerEnd = message.indexOf('\n')
  const header = message.slice(opening.length, headerEnd)
  const fenced = message.slice(headerEnd + 1)
  // Without a line break headerEnd is -1 and both slices above are meaningless, so nothing may use
  // them before this check.
  if (headerEnd < 0 || !header.endsWith(':') || !fenced.startsWith(`${fence}\n`)) return undefined
  const fromEnd = header.indexOf(origins)
  const source = header.slice(fromEnd + origins.length, -1)
  const originEnd = source.indexOf(senders)
  // A fromEnd of 0 means an empty forwarder, -1 that the marker is missing and that source was cut
  // at the wrong place.
  if (fromEnd <= 0 || originEnd < 0) return undefined

  const from = header.slice(0, fromEnd)
  const origin = source.slice(0, originEnd)
  const parts = splitNote(fenced.slice(fence.length + 1), from)
  if (!parts) return undefined
  const { kind, name } = parseForwardOrigin(origin)
  const record = parseForwardRecord(parts.body)
  return {
    from,
    origin,
    originKind: kind,
    originName: name,
    sender: source.slice(originEnd + senders.length),
    body: parts.body,
    note: parts.note,
    attachments: [...split.files, ...split.videos],
    trailing,
    ...(record && { record }),
  }
}

function splitTrailingRefs(text: string) {
  const at = text.lastIndexOf('\n\n')
  const lines = at < 0 ? [] : text.slice(at + 2).split('\n')
  const trailing = lines.map((line) => line.trim())
  // An empty list passes every(), so without the test of at a text that has no blank line would
  // lose its last character to slice(0, -1). One line that is no reference leaves the whole
  // paragraph in the body.
  return at >= 0 && trailing.every(imVideoRefId)
    ? { body: text.slice(0, at), trailing }
    : { body: text, trailing: [] }
}

function splitNote(text: string, from: string) {
  const withoutNote = `\n${fence}\n${noNote}`
  const withNote = `\n${fence}\n${noteAfter(from)}`
  const unnoted = text.endsWith(withoutNote)
  // The last matching fence wins, so fences that the body itself contains stay part of it.
  const end = unnoted ? text.length - withoutNote.length : text.lastIndexOf(withNote)
  if (end < 0) return undefined
  const body = text.slice(0, end)
  return { body: body === noBody ? '' : body, note: unnoted ? '' : text.slice(end + withNote.length) }
}

export function parseForwardOrigin(origin: string): ForwardOrigin {
  // The first group is set just for the private chat prefixes: 'Chat "Bo"' gives dm and Bo, '群「A」'
  // gives group and A. Anything else keeps its full text as the name.
  const match = /^(?:(私聊「|Chat ")|群「|Group ")(.*)[」"]$/s.exec(origin)
  return match ? { kind: match[1] ? 'dm' : 'group', name: match[2]! } : { kind: 'other', name: origin }
}

function parseForwardRecord(body: string): ForwardRecord | undefined {
  const [header = '', ...lines] = body.split('\n')
  // '【Trip】(12 messages)' gives the title Trip, the count 12 and the unit messages. Without a
  // match the count is NaN, which fails the test below just as 0 does.
  const match = /^【(.+)】\((\d+) ([^()]+)\)$/s.exec(header)
  const count = Number(match?.[2])
  if (!match || !lines.length || !(count > 0)) return undefined
  return { title: match[1]!, count, unit: match[3]!, items: parseForwardRecordItems(lines, count) }
}

/** Gives every line to who said it; a message of several lines is put together again. */
function parseForwardRecordItems(lines: readonly string[], count: number): ForwardRecordItem[] {
  // With as many lines as messages, each line is one item, with or without a speaker. Otherwise
  // lines are joined: for a count of 2, 'A: hi', 'more', 'B: yo' give 'hi\nmore' and 'yo', and a
  // later 'C: x' is added to B's text because the count is used up.
  const exact = lines.length === count
  const items: ForwardRecordItem[] = []
  for (const line of lines) {
    const spoken = /^([^:]{1,48}): (.*)$/s.exec(line)
    const last = items.at(-1)
    if (spoken && (exact || items.length < count)) items.push({ who: spoken[1]!, text: spoken[2]! })
    else if (exact || !last) items.push({ who: '', text: line })
    else last.text += `\n${line}`
  }
  return items
}

/** Everything that the forward carries; photos among the trailing references are files to look at, not to watch. */
export const forwardAttachments = ({ attachments, trailing }: Forward): string[] => [
  ...attachments,
  ...trailing.map((ref) => {
    const name = imVideoRefName(ref)
    // The id exists because splitTrailingRefs lets through only lines for which imVideoRefId finds
    // one.
    return name && isImageName(name) ? formatImFileRef(imVideoRefId(ref)!, name) : ref
  }),
]

/** Whether the body only names the one file that the forward carries. */
export function isAttachmentOnlyForward(forward: Forward): boolean {
  const refs = forwardAttachments(forward)
  // A body such as '[File] a.pdf' matches when the single reference has the display name a.pdf.
  const name = /^\[[^\]\n]+\] ([^\n]+)$/.exec(forward.body.trim())?.[1]
  return !forward.record && refs.length === 1 && name?.trim() === attachmentDisplayName(refs[0]!)
}

/** A forward with other words of the forwarder. */
export function rebuildForward(
  forward: Forward,
  note: string,
  attachments: readonly string[] = forward.attachments,
): string {
  const { from, origin, sender, body, trailing } = forward
  // Formatted without attachments first, so that the trailing references are in the text before
  // the attachment blocks are added; the parser takes them off in the reverse order.
  const text = appendLines(formatImForward({ from, origin, sender, body, note }), trailing)
  return formatAttachmentBlocks(text, distinctRefs(attachments))
}
