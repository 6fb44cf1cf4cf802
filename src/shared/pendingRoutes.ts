import { emit, type ImOpenRequest } from './events.ts'
import {
  type AttendanceNoticeKind,
  attendanceNoticeKinds,
  parseAttendanceRoute,
} from './office/attendanceNotice.ts'
import { isRecord } from './records.ts'

/** Holds the one thing that waits for its screen; the next one replaces it. */
class Slot<Waiting extends object> {
  #waiting: Waiting | undefined

  peek = () => this.#waiting

  put(waiting: Waiting) {
    this.#waiting = waiting
  }

  take() {
    const waiting = this.#waiting
    this.#waiting = undefined
    return waiting
  }

  /** Keeps a newer one that arrived meanwhile. */
  clear(waiting: Waiting) {
    if (this.#waiting === waiting) this.#waiting = undefined
  }
}

/** The account id that a notification was addressed to. */
export const isRecipient = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && value.length <= 200

export interface PendingPushRoute {
  route: string
  recipient?: string
}

const pushRoute = new Slot<PendingPushRoute>()

const isPushRoute = (route: string) =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is refused.
  /^(im|code|workspace):/.test(route) && route.length <= 1000 && !/[\u0000-\u001f]/.test(route)

/** Keeps the place that a notification names until it can be opened; false for a place that is none. */
export function queueIosPushRoute(route: string, recipient?: unknown) {
  if (!isPushRoute(route) || (recipient !== undefined && !isRecipient(recipient))) return false
  pushRoute.put(recipient === undefined ? { route } : { route, recipient })
  emit('tovra:ios-push-route')
  return true
}

export const pendingIosPushRoute = pushRoute.peek
export const clearPendingIosPushRoute = (pending: PendingPushRoute) => pushRoute.clear(pending)

/** The place that the data of a notification names; that may be only a conversation. */
export function pushRouteFromNotification(data: unknown) {
  if (!isRecord(data)) return false
  const { route, conv, recipient } = data
  const named = typeof route === 'string' && route
  const conversation = typeof conv === 'string' && conv && `im:${conv}`
  return queueIosPushRoute(named || conversation || '', recipient)
}

interface AttendanceTarget {
  org: string
  day: string
  recipient?: string
  kind?: AttendanceNoticeKind
}

const attendance = new Slot<AttendanceTarget>()

/** Opens the attendance day that the route names; false for any other route. */
export function openAttendanceFromPush(route: unknown, kind?: unknown, recipient?: string) {
  const day = parseAttendanceRoute(route)
  if (!day) return false
  const known = attendanceNoticeKinds.find((name) => name === kind)
  const target = { ...day, ...(recipient !== undefined && { recipient }), ...(known && { kind: known }) }
  attendance.put(target)
  emit('tovra:attendance-open', target)
  return true
}

export const takeAttendanceOpen = () => attendance.take()

const attention = new Slot<{ host: string; id: string }>()

/** Opens a pending request of an agent, from "attention:", the computer, ":" and the request's id. */
export function openAttentionRoute(route: unknown) {
  const [, ...encoded] = (typeof route === 'string' && /^attention:([^:]+):([^:]+)/.exec(route)) || []
  const [host, id] = encoded.map(decoded)
  if (!host || !id) return false
  attention.put({ host, id })
  emit('tovra:attention-open', { host, id })
  return true
}

export const takeAttentionOpen = () => attention.take()

/** A part of a route as it was before it was encoded, or undefined. */
export function decoded(part: string | undefined) {
  try {
    return part === undefined ? undefined : decodeURIComponent(part)
  } catch {
    return undefined
  }
}

interface PendingImOpen {
  account: string
  request: ImOpenRequest
}

const imOpen = new Slot<PendingImOpen>()

function requestIm(account: string, request: ImOpenRequest) {
  imOpen.put({ account, request })
  emit('tovra:im-open', request)
}

/** Asks the chats for a conversation, at one of its messages if given, or for "view:" and a view's name. */
export const requestImOpen = (account: string, conv: string, seq?: number) =>
  requestIm(
    account,
    seq !== undefined && Number.isSafeInteger(seq) && seq > 0 ? { account, conv, seq } : conv,
  )

/** What waits for this account; a request of another one stays. */
export function takePendingImOpen(account: string) {
  return imOpen.peek()?.account === account ? imOpen.take()?.request : undefined
}
