import { isCount, isRecord } from '../records.ts'
import { isRelayId } from './checked.ts'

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

/** The phone applies the first two; the others are the relay's. */
const miniAppRoomLimits = Object.freeze({
  codeLength: 8,
  maxSeats: 8,
  minSeats: 2,
  stateBytes: 32 * 1024,
  slotBytes: 8 * 1024,
  moveBytes: 4 * 1024,
  logEntries: 400,
  signalBytes: 2 * 1024,
  roomsPerAccount: 8,
  dealItems: 400,
  nameChars: 24,
})

/** Without the letters that are taken for digits. */
const roomCodeAlphabet = '23456789ABCDEFGHJKMNPQRSTVWXYZ'

const isRoomCode = (value: unknown) =>
  typeof value === 'string' &&
  value.length === miniAppRoomLimits.codeLength &&
  [...value].every((char) => roomCodeAlphabet.includes(char))

const isPositive = (value: unknown) => isCount(value) && value > 0

export const isMiniAppRevokedEvent = (frame: unknown): frame is MiniAppRevokedEvent =>
  isRecord(frame) &&
  frame.t === 'miniapp' &&
  frame.event === 'revoked' &&
  isRelayId(frame.appId) &&
  isPositive(frame.revision) &&
  (frame.reason === 'withdrawn' || frame.reason === 'banned')

export function isMiniAppRoomEvent(frame: unknown): frame is MiniAppRoomEvent {
  if (!isRecord(frame) || frame.t !== 'miniapp-room') return false
  if (!isRelayId(frame.appId) || !isRoomCode(frame.code)) return false
  switch (frame.event) {
    case 'closed':
      return true
    case 'changed':
      return isPositive(frame.version)
    case 'signal': {
      const { seat, playerId } = frame
      const hasSeat = isCount(seat) && seat < miniAppRoomLimits.maxSeats
      return hasSeat && typeof playerId === 'string' && playerId !== '' && 'data' in frame
    }
    default:
      return false
  }
}
