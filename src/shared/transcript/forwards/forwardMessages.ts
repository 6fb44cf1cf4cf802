/*
 * Forwards chat messages as text through a transport that the caller supplies. The messages are
 * put in order, the computer is asked once whether it fetches files, and then one text for all or
 * one for each message is built and delivered in turn. Each file becomes either a reference or a
 * line that says why it could not come along. The answers to the deliveries are added up into one
 * result.
 */
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { formatImFileRef, formatImVideoRef, inlineName } from '../attachments/attachments.ts'
import { imFileKind, type KindLabel, parseImFileBody } from '../attachments/chatFile.ts'
import { formatImForward } from './forwards.ts'

/** How long a computer may take over a forward whose files it has to fetch. */
export const forwardDeliverTimeoutMs = 90_000

/** Whether a computer fetches the files that a forward names. */
export type ForwardSupport = 'refs' | 'old-host' | 'unknown'

const missingFile: Record<Exclude<ForwardSupport, 'refs'>, string> = {
  'old-host': '附件没能一起转过去:那台电脑的 Pemberlo 版本较旧',
  unknown: '附件没能一起转过去:没能读到那台电脑的版本信息',
}

export interface ForwardedChatMessage {
  seq: number
  sender: string
  type: string
  body: string
}

export interface ForwardTransport {
  support(): Promise<ForwardSupport>
  /**
   * The answer comes from another computer, so its type is unknown and each field is checked
   * before use.
   */
  deliver(text: string, withRefs: boolean): Promise<unknown>
}

export interface ForwardRequest {
  messages: readonly ForwardedChatMessage[]
  /** One message, all in one text, or a text for each. */
  mode: 'single' | 'merge' | 'each'
  from: string
  origin: string
  note?: string
  label: KindLabel
  nameOf(sender: string): string
  merge?: { header?: string; sender?: string }
  transport: ForwardTransport
}

export interface ForwardResult {
  /**
   * Taken from the last answer, and empty if that one named no delivery.
   */
  delivery: string
  attachFailed: number
  files: number
  support?: ForwardSupport
}

/** Reads the answer of a computer to `system.info`. */
export function forwardAttachSupport(reply: unknown): ForwardSupport {
  if (!isRecord(reply)) return 'unknown'
  return reply.forwardAttachRefs === true ? 'refs' : 'old-host'
}

/** Sends chat messages to an assistant, one after another. */
export async function forwardImMessages(request: ForwardRequest): Promise<ForwardResult> {
  const { mode, transport } = request
  // Sorting works in place, so it is done on a copy of the caller's list. In single mode the
  // message with the lowest seq is sent, not the first one given.
  const sorted = [...request.messages].sort((a, b) => a.seq - b.seq)
  const messages = mode === 'single' ? sorted.slice(0, 1) : sorted
  // Stickers are sent as a label only, and file messages that cannot be read have nothing to
  // fetch, so neither needs the computer to be asked.
  const files = messages.map(parseImFileBody).filter((file) => file && !file.sticker).length
  const support = files ? await transport.support().catch((): ForwardSupport => 'unknown') : undefined

  const result: ForwardResult = { delivery: '', attachFailed: 0, files, ...(support && { support }) }
  // Each delivery is awaited before the next, which keeps the order of the chat. If one rejects,
  // the whole call rejects: earlier texts stay delivered, later ones are not sent, and the counts
  // so far are lost.
  for (const { text, withRefs } of forwardTexts(request, messages, support)) {
    const reply = await transport.deliver(text, withRefs)
    const { delivery, attachFailed } = isRecord(reply) ? reply : {}
    result.delivery = typeof delivery === 'string' ? delivery : ''
    // A value that is absent or no number becomes NaN, which fails the comparison and adds
    // nothing; 1.7 adds 1.
    const failed = Math.floor(Number(attachFailed))
    if (failed > 0) result.attachFailed += failed
  }
  return result
}

function forwardTexts(
  { mode, from, origin, note, label, nameOf, merge }: ForwardRequest,
  messages: readonly ForwardedChatMessage[],
  support: ForwardSupport | undefined,
) {
  const lines = messages.map((message) => ({
    name: inlineName(nameOf(message.sender)),
    ...messageLine(message, label, support),
  }))
  // Merging makes one forward even from an empty list, while the other modes then make none. An
  // empty merge sender falls back to the person who forwards.
  const forwards =
    mode === 'merge'
      ? [
          {
            sender: merge?.sender || from,
            body: [
              ...(merge?.header ? [merge.header] : []),
              ...lines.map(({ name, line }) => `${name}: ${line}`),
            ].join('\n'),
            attachments: lines.flatMap(({ refs }) => refs),
          },
        ]
      : lines.map(({ name, line, refs }) => ({ sender: name, body: line, attachments: refs }))
  // The flag follows the references actually written, so it is false for an older computer even
  // when the messages hold files.
  return forwards.map((forward) => ({
    text: formatImForward({ from, origin, note, ...forward }),
    withRefs: forward.attachments.length > 0,
  }))
}

/** What stands for a message in the forward, with the file that the assistant can open. */
function messageLine(
  message: ForwardedChatMessage,
  label: KindLabel,
  support: ForwardSupport = 'unknown',
): { line: string; refs: string[] } {
  const file = parseImFileBody(message)
  if (!file) return { line: plainLine(message, label), refs: [] }
  const kind = imFileKind(file)
  // This comes before the check for support, so a sticker never carries the remark about a file
  // left behind.
  if (kind === 'sticker') return { line: `[${label(kind)}]`, refs: [] }
  // A name that is blank once reduced to one line is replaced by the id, so the line and the
  // reference still name something.
  const name = oneLine(file.name) || file.fileId
  const line = `[${label(kind)}] ${name}`
  if (support !== 'refs') return { line: `${line}(${missingFile[support]})`, refs: [] }
  return { line, refs: [(kind === 'video' ? formatImVideoRef : formatImFileRef)(file.fileId, name)] }
}

function plainLine({ type, body }: ForwardedChatMessage, label: KindLabel): string {
  // A file message gets here only when its body could not be read, so the label stands in for the
  // raw JSON.
  if (type === 'file') return `[${label('file')}]`
  // Code is wrapped in JSON. If that does not parse or holds no code, the body is sent as it is.
  const code = type === 'code' ? parseJson(body) : undefined
  return isRecord(code) && typeof code.code === 'string' && code.code ? code.code : body
}
