import { type OaPerson, readOaPerson } from '#shared/office/members.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import type { PunchKind } from '../rules/receipt.ts'
import { type AttendancePunch, readPunch } from '../rules/schedule.ts'

/** One punch, as older relays list them: nobody has judged the day. */
export interface AttendanceRecord extends AttendancePunch {
  day: string
  who: OaPerson
  kind: PunchKind
}

/** A day on which somebody had leave. */
export interface LeaveRecord {
  day: string
  who: OaPerson
  /** The leave type's own words. */
  kind: string
}

/** What somebody's month comes to, in days and punches. */
export interface AttendanceSummaryRow {
  who: OaPerson
  days: number
  late: number
  early: number
  leave: number
}

export function readAttendanceRecord(value: unknown): AttendanceRecord | undefined {
  const [punch, who] = [readPunch(value), readOaPerson(isRecord(value) && value.who)]
  if (!isRecord(value) || !punch || !who || typeof value.day !== 'string') return undefined
  return { ...punch, day: value.day, who, kind: value.kind === 'out' ? 'out' : 'in' }
}

export function readLeaveRecord(value: unknown): LeaveRecord | undefined {
  const who = readOaPerson(isRecord(value) && value.who)
  if (!isRecord(value) || !who || typeof value.day !== 'string') return undefined
  return { day: value.day, who, kind: filledText(value.kind) ?? '' }
}

export function readSummaryRow(value: unknown): AttendanceSummaryRow | undefined {
  const who = readOaPerson(isRecord(value) && value.who)
  if (!isRecord(value) || !who) return undefined
  const [days = 0, late = 0, early = 0, leave = 0] = [value.days, value.late, value.early, value.leave].map(
    finiteNumber,
  )
  return { who, days, late, early, leave }
}

/** Who exactly, where two people may have one name. */
export const oaMemberLabel = ({ agent, realName, username }: OaPerson) =>
  !agent && realName ? `${realName}(${username})` : username
