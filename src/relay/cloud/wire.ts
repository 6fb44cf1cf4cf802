import { isRecord } from '#shared/records.ts'
import { base64ToBytes, bytesToBase64 } from '#shared/text/base64.ts'
import { requestLanguage } from '../http/requestLanguage.ts'

/** The bytes of one cloud command or reply, and the longest base64 text that can hold them. */
const cloudRpcBinaryMaxBytes = 16 * 1024 * 1024
const binaryMaxLength = Math.ceil(cloudRpcBinaryMaxBytes / 3) * 4
const cloudRpcJsonMaxBytes = 24 * 1024 * 1024
const pageMaxResponses = 1024
const idMaxLength = 512

/** No HTTP reply reached the app: the one failure after which a request is tried again. */
export class NetworkFailure extends Error {}

/** Account, relay or session are no longer those that something began with. */
export class OutdatedSession extends Error {
  constructor() {
    super('云 Nimbra 账号已变化')
  }
}

/** The relay answered a request with a failure. */
export class CloudHttpError extends Error {
  constructor(
    readonly status: number,
    /** What the relay says of it. */
    readonly reason = `HTTP ${status}`,
  ) {
    super(`${requestLanguage().tr('云 Nimbra')} HTTP ${status}`)
  }

  /** It won't have the request, so nothing came of it. */
  get isRefusal() {
    return this.status >= 400 && this.status < 500
  }
}

/** Nobody knows how things stand there: no answer came, or the relay itself was in trouble. */
export const isOutage = (error: unknown) =>
  error instanceof NetworkFailure || (error instanceof CloudHttpError && !error.isRefusal)

/** Sends one request to the relay's HTTP API and answers with the JSON of a successful reply. */
export type CloudRequest = (
  path: string,
  method: 'GET' | 'POST',
  body: string | undefined,
  signal: AbortSignal,
) => Promise<unknown>

export interface CloudCommand {
  id: string
  method: string
  params: Record<string, unknown>
}

/** A computer's answer in one of its four forms: a result, a refusal, an event or the end of a stream. */
export interface HostReply {
  id: string
  ok?: boolean
  result?: unknown
  error?: string
  event?: unknown
  done?: true
}

interface CloudPageItem {
  seq: number
  response: HostReply
  binaryBase64: unknown
}

interface CloudRpcPage {
  items: readonly unknown[]
  state: 'queued' | 'running' | 'done' | 'unknown'
  done: boolean
  nextSeq: number
}

export function requireCloudRpcObject(value: unknown) {
  if (!isRecord(value)) throw new Error('无效云 RPC 回包')
  return value
}

export function checkCloudRpcJsonSize(value: unknown) {
  const json = typeof value === 'string' ? value : JSON.stringify(value)
  // A code unit takes three bytes at most, so short texts need no encoding to be measured.
  if (json.length * 3 <= cloudRpcJsonMaxBytes) return
  if (new TextEncoder().encode(json).length > cloudRpcJsonMaxBytes) throw new Error('云 RPC JSON 超限')
}

export function parseCloudRpcResponse(value: unknown): HostReply {
  const invalid = () => new Error('无效云 RPC 响应')
  if (!isRecord(value)) throw invalid()
  const { id } = value
  if (typeof id !== 'string' || !id || id.length > idMaxLength) throw invalid()
  const kinds = ['ok', 'event', 'done'].filter((key) => Object.hasOwn(value, key))
  const sound =
    kinds.length === 1 &&
    (value.ok === true
      ? Object.hasOwn(value, 'result')
      : value.ok === false
        ? typeof value.error === 'string'
        : kinds[0] === 'event' || value.done === true)
  if (!sound) throw invalid()
  return value as unknown as HostReply
}

export function parseReceipt(value: unknown, requestId: string): string {
  const { rpcId, requestId: echoed } = isRecord(value) ? value : {}
  if (typeof rpcId !== 'string' || !rpcId || rpcId.length > idMaxLength || echoed !== requestId) {
    throw new Error('无效云 RPC 收据')
  }
  return rpcId
}

const isSequence = (value: unknown, from: number, to = Number.MAX_SAFE_INTEGER): value is number =>
  Number.isSafeInteger(value) && (value as number) >= from && (value as number) <= to

const isResponseList = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.length <= pageMaxResponses

export function parsePage(value: Record<string, unknown>, after: number): CloudRpcPage {
  const { responses, state, done, nextSeq } = value
  const known = state === 'queued' || state === 'running' || state === 'done' || state === 'unknown'
  if (!isResponseList(responses) || !known || typeof done !== 'boolean' || !isSequence(nextSeq, after)) {
    throw new Error('无效云 RPC 分页')
  }
  return { items: responses, state, done, nextSeq }
}

export function parsePageItem(value: unknown, nextSeq: number, commandId: string): CloudPageItem {
  const { seq, response, binaryBase64 } = requireCloudRpcObject(value)
  if (!isSequence(seq, 1, nextSeq)) throw new Error('无效云 RPC 序号')
  const reply = parseCloudRpcResponse(response)
  if (reply.id !== commandId) throw new Error('云 RPC 响应编号不匹配')
  return { seq, response: reply, binaryBase64 }
}

const noticeIds = new Set([
  '__call__',
  '__attention__',
  '__run__',
  '__bgtasks__',
  '__queue__',
  '__sessions__',
  '__config__',
  '__workspace__',
])

export function parseNoticePage(value: Record<string, unknown>, after: number, generation: number) {
  if (value.generation !== generation) throw new Error('云 Nimbra 环境已更换，请重新领取身份')
  const { responses, nextSeq } = value
  if (!isResponseList(responses) || !isSequence(nextSeq, after)) throw new Error('无效云 RPC 通知分页')
  return { items: responses, nextSeq }
}

/** A notice that this app doesn't know only has its number. */
export function parseNoticeItem(value: unknown, nextSeq: number): { seq: number; notice?: HostReply } {
  const { seq, response } = isRecord(value) ? value : {}
  if (!isSequence(seq, 1, nextSeq)) throw new Error('无效云 RPC 通知序号')
  const { event, id } = isRecord(response) ? response : {}
  return typeof id === 'string' && noticeIds.has(id) && event !== undefined
    ? { seq, notice: { id, event } }
    : { seq }
}

export function encodeCloudRpcBinary(bytes: Uint8Array): string {
  if (bytes.length > cloudRpcBinaryMaxBytes) throw new Error('云 RPC 二进制超限')
  return bytesToBase64(bytes)
}

export function decodeCloudRpcBinary(text: unknown): Uint8Array {
  if (
    typeof text !== 'string' ||
    text.length % 4 !== 0 ||
    text.length > binaryMaxLength ||
    !/^[A-Za-z\d+/]*={0,2}$/.test(text)
  ) {
    throw new Error('无效云 RPC 二进制')
  }
  const bytes = base64ToBytes(text)
  if (bytes.length > cloudRpcBinaryMaxBytes) throw new Error('云 RPC 二进制超限')
  return bytes
}
