import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'

const directions = ['invite', 'request'] as const
/** Whoever invites shares a computer; whoever requests wants to use the other's. */
export type AssistanceDirection = (typeof directions)[number]

/** Each state with its rank: an assistance never goes back to a lower one. */
const ranks = {
  pending: 0,
  accepted: 1,
  active: 2,
  declined: 3,
  cancelled: 3,
  ended: 3,
  expired: 3,
} as const
export type AssistanceState = keyof typeof ranks

/** One friend lets the other use a computer for a while, as the relay has it. */
export interface RemoteAssistanceSession {
  id: string
  direction: AssistanceDirection
  state: AssistanceState
  creatorUsername: string
  /** Whose computer is shared. */
  ownerUsername: string
  /** Who uses it. */
  controllerUsername: string
  /** The direct chat of the two. */
  conv: string
  expiresAt: number
  /** Since when the computer is in use. */
  connectedAt?: number
  /** The shared computer, once it is chosen. */
  hostDevice?: string
  hostName?: string
  /** Leads the friend here; only the creator sees it, while nobody has answered. */
  code?: string
  /** Grows with each change. */
  updatedAt?: number
  ownerId?: string | number
  controllerId?: string | number
}

const isDirection = (value: unknown): value is AssistanceDirection => directions.some((one) => one === value)
const isState = (value: unknown): value is AssistanceState =>
  typeof value === 'string' && Object.hasOwn(ranks, value)
const accountIdOf = (value: unknown) => filledText(value) ?? finiteNumber(value)

function readAssistanceSession(value: unknown): RemoteAssistanceSession | undefined {
  if (!isRecord(value)) return
  const { id, direction, state, conv } = value
  const expiresAt = finiteNumber(value.expiresAt)
  const creatorUsername = filledText(value.creatorUsername)
  const ownerUsername = filledText(value.ownerUsername)
  const controllerUsername = filledText(value.controllerUsername)
  if (typeof id !== 'string' || !isDirection(direction) || !isState(state)) return
  if (!creatorUsername || !ownerUsername || !controllerUsername || expiresAt === undefined) return
  if (typeof conv !== 'string' || !conv.startsWith('d:')) return
  return definedFields({
    id,
    direction,
    state,
    creatorUsername,
    ownerUsername,
    controllerUsername,
    conv,
    expiresAt,
    connectedAt: finiteNumber(value.connectedAt),
    hostDevice: filledText(value.hostDevice),
    hostName: filledText(value.hostName),
    code: filledText(value.code),
    updatedAt: finiteNumber(value.updatedAt),
    ownerId: accountIdOf(value.ownerId),
    controllerId: accountIdOf(value.controllerId),
  })
}

/** The relay's record; fails with a text for the user when it is none, or not the one that was asked for. */
export function validateAssistanceSession(value: unknown, expectedId?: string) {
  const session = readAssistanceSession(value)
  if (session && (expectedId === undefined || session.id === expectedId)) return session
  throw new Error('无法读取协助状态，请刷新重试。')
}

/** This and the next one are asked about the relay's frames, too, before anybody has read them. */
export const isAssistanceClosed = ({ state }: { state?: unknown }) =>
  isState(state) && ranks[state] === ranks.ended

/** Whether the friend's computer may be used now. The relay says when it is over: a phone's clock may be wrong. */
export const isAssistanceAgreed = ({ state }: { state?: unknown }) =>
  state === 'accepted' || state === 'active'

/** Which of two records of one session is the newer: what is over stays over, and what is connected stays so. */
export function mergeAssistanceSession(
  old: RemoteAssistanceSession | undefined,
  next: RemoteAssistanceSession,
): RemoteAssistanceSession {
  if (old?.id !== next.id) return next
  const isOther =
    old.conv !== next.conv || old.ownerId !== next.ownerId || old.controllerId !== next.controllerId
  const isOlder =
    (old.updatedAt ?? 0) > (next.updatedAt ?? Number.POSITIVE_INFINITY) ||
    ranks[old.state] > ranks[next.state]
  const losesConnection = old.connectedAt !== undefined && next.state === 'active' && !next.connectedAt
  return isOther || isOlder || losesConnection ? old : next
}

/** Which parts somebody has in it. */
export function assistanceRoles(session: RemoteAssistanceSession, username: string) {
  const isMe = (name: string) => sameAccount(name, username)
  const isOwner = isMe(session.ownerUsername)
  return {
    isOwner,
    isController: isMe(session.controllerUsername),
    isCreator: isMe(session.creatorUsername),
    /** The other of the two. */
    friend: normalizeAccount(isOwner ? session.controllerUsername : session.ownerUsername),
  }
}
