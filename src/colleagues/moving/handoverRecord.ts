import { isFinishedStatus } from '#shared/colleagues/moves.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'

/** What people read of each state, in the order in which a hand-over goes through them. */
const stateLabels = {
  offered: '等待对方接收',
  accepted: '已接收，等待准备',
  preparing: '正在准备资料',
  uploading: '正在发送资料',
  ready: '等待目标电脑接收',
  committing: '正在完成交接',
  committed: '正在激活目标同事',
  completed: '转交完成',
  cancelled: '转交已取消',
  declined: '对方已拒绝',
  expired: '转交已过期',
} as const

type HandoverState = keyof typeof stateLabels
export type HandoverRole = 'recipient' | 'sender'

/** An AI colleague on the way from one person to another, as the relay keeps account of it. */
export interface ColleagueHandover {
  id: string
  state: HandoverState
  /** What the colleague is called at the sender's. */
  name: string
  /** The job title. */
  title: string
  senderAccountId: string
  recipientAccountId: string
  senderName: string
  recipientName: string
  sourceHostId: string
  /** Where they will live and under which name; empty until the recipient has accepted. */
  targetHostId: string
  targetCwd: string
  targetName: string
  /** The size of the package, and how much of it has left and arrived. */
  bytes: number
  uploadedBytes: number
  downloadedBytes: number
  /** "direct" from computer to computer, else through the relay; empty while nothing moves. */
  transport: string
  expiresAt?: number
  /** The card in the private chat; empty until it was posted. */
  conv: string
  messageId: string
  error: string
  warnings: readonly string[]
}

type Required = Pick<
  ColleagueHandover,
  'id' | 'name' | 'recipientAccountId' | 'senderAccountId' | 'sourceHostId' | 'state'
>

const isColleagueHandover = (value: unknown): value is Record<string, unknown> & Required =>
  isRecord(value) &&
  Boolean(filledText(value.id)) &&
  typeof value.state === 'string' &&
  Object.hasOwn(stateLabels, value.state) &&
  [value.name, value.senderAccountId, value.recipientAccountId, value.sourceHostId].every(
    (text) => typeof text === 'string',
  )

export function readColleagueHandover(value: unknown): ColleagueHandover | undefined {
  if (!isColleagueHandover(value)) return undefined
  const { id, name, recipientAccountId, senderAccountId, sourceHostId, state } = value
  const text = (field: keyof ColleagueHandover) => filledText(value[field]) ?? ''
  const number = (field: keyof ColleagueHandover) => finiteNumber(value[field]) ?? 0
  return {
    id,
    state,
    name: givenName(name) ?? '',
    title: givenName(value.title) ?? '',
    senderAccountId,
    recipientAccountId,
    senderName: givenName(value.senderName) ?? senderAccountId,
    recipientName: givenName(value.recipientName) ?? recipientAccountId,
    sourceHostId,
    targetHostId: text('targetHostId'),
    targetCwd: text('targetCwd'),
    targetName: givenName(value.targetName) ?? '',
    bytes: number('bytes'),
    uploadedBytes: number('uploadedBytes'),
    downloadedBytes: number('downloadedBytes'),
    transport: text('transport'),
    expiresAt: finiteNumber(value.expiresAt),
    conv: text('conv'),
    messageId: text('messageId'),
    error: text('error'),
    warnings: readWarnings(value.warnings),
  }
}

/** Each of them once. */
export const readWarnings = (warnings: unknown) => [...new Set(readRows(warnings, filledText))]

/** What the recipient reads where it is themselves who is waited for, or who said no. */
const recipientLabels: Partial<Record<HandoverState, string>> = {
  offered: '等待你接收',
  declined: '你已拒绝',
}

/** Translated by the caller. */
export const handoverStateLabel = (state: HandoverState, role?: HandoverRole) =>
  (role === 'recipient' && recipientLabels[state]) || stateLabels[state]

export const isFinished = ({ state }: ColleagueHandover) => isFinishedStatus(state)

/** It can still be taken back, or declined. */
export const isOpen = (handover: ColleagueHandover) =>
  !isFinished(handover) && handover.state !== 'committing' && handover.state !== 'committed'

/** Which of the two a person is, as far as the record tells. */
export function roleOf(
  { recipientAccountId, senderAccountId }: ColleagueHandover,
  account: string,
): HandoverRole | undefined {
  if (senderAccountId === account) return 'sender'
  return recipientAccountId === account ? 'recipient' : undefined
}

/** The computer on which the viewer's part is done. */
export const actingHost = ({ sourceHostId, targetHostId }: ColleagueHandover, role: HandoverRole) =>
  role === 'sender' ? sourceHostId : targetHostId

export const percentOf = (part: number, whole: number) =>
  Math.min(100, Math.max(0, Math.round((100 * part) / whole)))

/** How far the package has come on the leg that the viewer waits for. */
export function handoverPercent(
  { bytes, downloadedBytes, transport, uploadedBytes }: ColleagueHandover,
  role: HandoverRole | undefined,
): number | undefined {
  if (bytes <= 0) return undefined
  const isArriving = transport === 'direct' || (role === 'recipient' && uploadedBytes >= bytes)
  return percentOf(isArriving ? downloadedBytes : uploadedBytes, bytes)
}
