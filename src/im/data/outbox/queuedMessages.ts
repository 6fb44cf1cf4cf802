import { isLocalFileId } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import { definedFields } from '#shared/definedFields.ts'
import { fileKindOf, fileRefForSend, type ImFileBody, parseFileBody } from '#shared/im/fileBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { type ImQuote, isSeq, readQuote } from '#shared/im/quotes.ts'
import type { ImSendArgs, PrivateDelivery } from '#shared/im/sending.ts'
import { filledText, givenText, isRecord } from '#shared/records.ts'

/** What the conversation shows of an unsent message. */
export type QueuedRow = Pick<ImMessage, 'at' | 'body' | 'id' | 'type'> & { quote?: ImQuote }

export interface QueuedArgs extends ImSendArgs {
  /** The way of a message to an assistant. */
  privateDelivery?: PrivateDelivery
  /** Its rows: one for the text and one for each file, which travel together. */
  privateRows?: readonly QueuedRow[]
}

/** A message that waits on the phone until the relay has it. */
export interface SendQueueEntry {
  convKey: string
  /** The id of the message, the same however often it is sent. */
  clientId: string
  /** When the user sent it. */
  queuedAt: number
  args: QueuedArgs
  /** What its row shows, where that isn't the text. */
  localBody?: string
  /** The relay that it is for; no other gets it. */
  relayBase?: string
  /** When its time to be sent began. */
  pendingSince: number
  /** Why it isn't sent, until the user wants it again. */
  error?: string
  /** The relay hasn't got all its files yet. */
  held?: true
  /** The window of the app that takes care of it. */
  window?: string
  /** When the user deleted it. If the relay has it all the same, it is withdrawn. */
  deletedAt?: number
}

/** What hasn't turned up until then never will. */
const deletedForMs = 24 * 3_600_000

const largeFileBytes = 10_000_000

/** It waits for its files, and texts after it may wait as well. */
export const isWaitingForFiles = ({ error, held }: SendQueueEntry) => held === true && error === undefined

export function queuedRows({ args, clientId, localBody, queuedAt }: SendQueueEntry): readonly QueuedRow[] {
  if (args.privateRows) return args.privateRows
  const { body = '', quote, type = 'text' } = args
  return [definedFields({ id: clientId, type, body: localBody ?? body, quote, at: queuedAt })]
}

/** The rows whose files are still on the phone only. */
export const rowsWithLocalFiles = (entry: SendQueueEntry) =>
  queuedRows(entry).flatMap((row) => {
    const file = row.type === 'file' ? parseFileBody(row.body) : undefined
    return file && isLocalFileId(file.fileId) ? [{ id: row.id, file }] : []
  })

/** What takes long to get to the relay, and is welcome whenever it is there: no recording, and nothing for an assistant. */
export const bringsFiles = (entry: SendQueueEntry) =>
  !entry.args.privateRows &&
  queuedRows(entry).some(({ body, type }) => {
    const { sticker, voice } = parseFileBody(body) ?? {}
    return type === 'file' && !sticker && !voice
  })

const isRecording = (entry: SendQueueEntry) =>
  !entry.args.privateRows && rowsWithLocalFiles(entry)[0]?.file.voice === true

/** Whether the files of one message wait for those of another in the same conversation: recordings only for recordings. */
export const takeTurns = (entry: SendQueueEntry, other: SendQueueEntry) =>
  isRecording(entry) === isRecording(other)

/** How large an installed app or a film of the album is may turn out only when it is read. */
const mayBeLarge = (file: ImFileBody) =>
  file.size > largeFileBytes || (!file.size && fileKindOf(file) !== 'image')

/** On its way for minutes, and so is what waits for its turn behind it. */
const isLarge = (entry: SendQueueEntry) =>
  !entry.args.privateRows && rowsWithLocalFiles(entry).some(({ file }) => mayBeLarge(file))

/**
 * Whether words wait for these files, which were sent before them in their conversation. For a large one only those do
 * that were sent with it; an assistant gets everything in its order, for it answers at once.
 */
export function isHeldBack(words: SendQueueEntry, files: readonly SendQueueEntry[]) {
  const large = files.filter(isLarge)
  return files.some((file, at) => {
    const isSlow = large.some((other) => files.indexOf(other) <= at && takeTurns(file, other))
    return !isSlow || file.queuedAt === words.queuedAt
  })
}

/** Names the files that the relay has got. With the last of them the message is ready to be sent. */
export function withFiles({ held: _, ...entry }: SendQueueEntry): SendQueueEntry {
  if (rowsWithLocalFiles(entry).length) return { ...entry, held: true }
  const { privateDelivery, ...args } = entry.args
  const files = queuedRows(entry).flatMap(({ body, type }) => (type === 'file' && parseFileBody(body)) || [])
  const [ref, ...others] = files.map(fileRefForSend)
  if (!ref) return entry
  if (!privateDelivery)
    return { ...entry, args: { ...args, ...(typeof ref === 'string' ? { fileId: ref } : ref) } }
  const body = { ...privateDelivery.body, files: [ref, ...others] }
  return { ...entry, args: { ...args, privateDelivery: { ...privateDelivery, body } } }
}

/** The relay has got the file of a row. */
export function withSentFile(entry: SendQueueEntry, rowId: string, file: ImFileBody): SendQueueEntry {
  const body = JSON.stringify(file)
  const { privateRows } = entry.args
  if (!privateRows) return withFiles({ ...entry, localBody: body })
  const rows = privateRows.map((row) => (row.id === rowId ? { ...row, body } : row))
  return withFiles({ ...entry, args: { ...entry.args, privateRows: rows } })
}

function readRow(value: unknown): QueuedRow[] {
  const { at, body, id, quote, type } = isRecord(value) ? value : {}
  if (typeof id !== 'string' || typeof body !== 'string') return []
  return [
    definedFields({
      id,
      body,
      type: filledText(type) ?? 'text',
      at: Number(at) || 0,
      quote: readQuote(quote),
    }),
  ]
}

const types = ['code', 'file', 'location'] as const
const privatePaths = ['/app/im/assistant-private/send', '/app/im/colleague-private/send'] as const

function readDelivery(value: unknown, id: string): PrivateDelivery | undefined {
  const { account, base, body, conv, path: stored } = isRecord(value) ? value : {}
  const path = privatePaths.find((one) => one === stored)
  if (!path || typeof account !== 'string' || typeof base !== 'string' || !isRecord(body)) return undefined
  const { colleagueId, host, quote, text } = body
  const { selectedText, seq } = isRecord(quote) ? quote : {}
  return definedFields({
    account,
    base,
    conv: filledText(conv),
    path,
    body: definedFields({
      id,
      colleagueId: filledText(colleagueId),
      host: filledText(host),
      text: filledText(text),
      quote: isSeq(seq) ? definedFields({ seq, selectedText: filledText(selectedText) }) : undefined,
    }),
  })
}

/** All but what follows from its files. */
function readArgs(args: Record<string, unknown>, id: string): QueuedArgs {
  const { body, conv, fileId, mentions, privateDelivery, privateRows, quote, to, type } = args
  return definedFields({
    id,
    conv: filledText(conv),
    to: filledText(to),
    type: types.find((one) => one === type),
    body: givenText(body),
    fileId: filledText(fileId),
    mentions: Array.isArray(mentions) ? mentions.flatMap((one) => filledText(one) ?? []) : undefined,
    quote: readQuote(quote),
    privateDelivery: readDelivery(privateDelivery, id),
    privateRows: Array.isArray(privateRows) ? privateRows.flatMap(readRow) : undefined,
  })
}

function relayOf({ args, relayBase }: Record<string, unknown>): string | undefined {
  const { privateDelivery, _privateTarget } = isRecord(args) ? args : {}
  const base =
    filledText(relayBase) ??
    filledText(isRecord(privateDelivery) && privateDelivery.base) ??
    filledText(isRecord(_privateTarget) && _privateTarget.baseUrl)
  return base && normalizeRelayUrl(base)
}

type StoredEntry = Pick<SendQueueEntry, 'clientId' | 'convKey' | 'queuedAt'> &
  Record<string, unknown> & { args: Record<string, unknown> }

const isSendQueueEntry = (value: unknown): value is StoredEntry =>
  isRecord(value) &&
  typeof value.convKey === 'string' &&
  filledText(value.clientId) !== undefined &&
  typeof value.queuedAt === 'number' &&
  isRecord(value.args)

/** A message as this or an earlier version of the app has left it on the phone. */
export function readQueuedMessage(value: unknown, now: number): SendQueueEntry | undefined {
  if (!isSendQueueEntry(value)) return undefined
  const { args, clientId, convKey, deletedAt, localBody, pendingSince, queuedAt, state, window } = value
  if (typeof deletedAt === 'number' && now - deletedAt > deletedForMs) return undefined
  const entry = withFiles(
    definedFields({
      convKey,
      clientId,
      queuedAt,
      args: readArgs(args, clientId),
      localBody: filledText(localBody),
      relayBase: relayOf(value),
      pendingSince: typeof pendingSince === 'number' ? pendingSince : now,
      window: filledText(window),
      deletedAt: typeof deletedAt === 'number' ? deletedAt : undefined,
    }),
  )
  const error = filledText(value.error) ?? lossOf(entry, state === 'failed' || value.held === true)
  return { ...entry, ...(error && { error }) }
}

function lossOf({ held, relayBase }: SendQueueEntry, hasFailed: boolean) {
  if (!relayBase) return tr('旧消息未记录服务节点，请核对后重试')
  return hasFailed && !held ? tr('发送失败') : undefined
}
