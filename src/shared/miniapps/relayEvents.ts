import { isRecord } from '../records.ts'

/** A mini-app was withdrawn by its author or banned. */
export interface MiniAppRevokedEvent {
  t: 'miniapp'
  event: 'revoked'
  appId: string
  revision: number
  reason: 'withdrawn' | 'banned'
}

/** Something happened in a room in which people play a mini-app together. */
export type MiniAppRoomEvent = { t: 'miniapp-room'; appId: string; code: string } & (
  | { event: 'closed' }
  | { event: 'changed'; version: number }
  | { event: 'signal'; seat: number; playerId: string; data: unknown }
)

const appId = /^[A-Za-z0-9_-]{1,100}$/
const roomCode = /^[2-9A-HJKMNP-TV-Z]{8}$/
const lastSeat = 7

const matches = (value: unknown, pattern: RegExp) => typeof value === 'string' && pattern.test(value)
const isCount = (value: unknown) => Number.isSafeInteger(value) && Number(value) > 0

export const isMiniAppRevokedEvent = (frame: unknown): frame is MiniAppRevokedEvent =>
  isRecord(frame) &&
  frame.t === 'miniapp' &&
  frame.event === 'revoked' &&
  matches(frame.appId, appId) &&
  isCount(frame.revision) &&
  (frame.reason === 'withdrawn' || frame.reason === 'banned')

export function isMiniAppRoomEvent(frame: unknown): frame is MiniAppRoomEvent {
  if (!isRecord(frame) || frame.t !== 'miniapp-room') return false
  if (!matches(frame.appId, appId) || !matches(frame.code, roomCode)) return false
  switch (frame.event) {
    case 'closed':
      return true
    case 'changed':
      return isCount(frame.version)
    case 'signal': {
      const { seat, playerId } = frame
      const hasSeat = Number.isSafeInteger(seat) && Number(seat) >= 0 && Number(seat) <= lastSeat
      return hasSeat && typeof playerId === 'string' && playerId !== '' && 'data' in frame
    }
    default:
      return false
  }
}
