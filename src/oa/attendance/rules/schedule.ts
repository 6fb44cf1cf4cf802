import { calendarTime } from '#shared/beijingTime.ts'
import { filledText, finiteNumber, idOf, isRecord, readRows, textOf } from '#shared/records.ts'
import type { MinuteInterval } from '../attendanceDay.ts'

/** What moved today's late line: somebody had left late the day before. */
export interface NextDayGraceApplied {
  /** The tier that matched. */
  checkoutAt: string
  /** Today's late line. */
  latestArrival: string
  previousDay: string
  previousOutAt: number
}

/** The part of a schedule that the arithmetic of a day reads; its times are written HH:mm. */
export interface AttendanceRule {
  mode: 'fixed' | 'flex' | 'exempt'
  workday: boolean
  workStart: string
  workEnd: string
  lateGraceMin: number
  /** What a flexible day asks for. */
  requiredMinutes: number
  nextDayGraceApplied?: NextDayGraceApplied | undefined
  leaveIntervals?: readonly MinuteInterval[] | undefined
}

export interface AttendanceLeave {
  /** The leave type's own words. */
  kind: string
  fullDay: boolean
  /** Not known yet without them. */
  hours?: number | undefined
  approvalId: string
  sources: readonly string[]
}

/** What a member has to do on one working day. */
export interface AttendanceSchedule extends AttendanceRule {
  exempt: boolean
  /** 0 is Sunday. */
  workdays: readonly number[]
  leave?: AttendanceLeave | undefined
  special?: { kind: 'rest' | 'work'; note: string } | undefined
  groupId: string
  groupName: string
  name: string
  isDefault: boolean
}

/** Where and how somebody clocked in away from the office. */
export interface FieldPunchDetails {
  id: string
  approvalId: string
  place: string
  lat: number
  lng: number
  photos: readonly { id: string; name: string }[]
}

export interface AttendancePunch {
  at: number
  status: string
  method: string
  field?: FieldPunchDetails | undefined
}

const readInterval = (value: unknown): MinuteInterval | undefined => {
  const { startMinute, endMinute } = isRecord(value) ? value : {}
  return typeof startMinute === 'number' && typeof endMinute === 'number'
    ? { startMinute, endMinute }
    : undefined
}

function readApplied(value: unknown): NextDayGraceApplied | undefined {
  if (!isRecord(value)) return undefined
  const { checkoutAt, latestArrival, previousDay } = value
  const previousOutAt = calendarTime(value.previousOutAt)
  if (typeof checkoutAt !== 'string' || typeof latestArrival !== 'string' || previousOutAt === undefined)
    return undefined
  return { checkoutAt, latestArrival, previousDay: textOf(previousDay), previousOutAt }
}

function readLeave(value: unknown): AttendanceLeave | undefined {
  if (!isRecord(value)) return undefined
  return {
    kind: textOf(value.kind),
    fullDay: value.fullDay !== false,
    hours: finiteNumber(value.hours),
    approvalId: textOf(value.approvalId),
    sources: readRows(value.sources, (source) =>
      isRecord(source) ? filledText(source.approvalId) : undefined,
    ),
  }
}

/** Reads a schedule of the relay; one that makes no sense as a whole is told by `checkAttendanceRule`. */
export function readSchedule(value: unknown): AttendanceSchedule | undefined {
  if (!isRecord(value)) return undefined
  const { mode, special } = value
  const isSpecial = isRecord(special) && (special.kind === 'rest' || special.kind === 'work')
  return {
    mode: mode === 'flex' || mode === 'exempt' ? mode : 'fixed',
    workday: value.workday === true,
    workStart: textOf(value.workStart),
    workEnd: textOf(value.workEnd),
    lateGraceMin: finiteNumber(value.lateGraceMin) ?? 0,
    requiredMinutes: finiteNumber(value.requiredMinutes) ?? 0,
    nextDayGraceApplied: readApplied(value.nextDayGraceApplied),
    leaveIntervals: readRows(value.leaveIntervals, readInterval),
    exempt: value.exempt === true,
    workdays: readRows(value.workdays, finiteNumber),
    leave: readLeave(value.leave),
    special: isSpecial
      ? { kind: special.kind === 'rest' ? 'rest' : 'work', note: textOf(special.note) }
      : undefined,
    groupId: idOf(value.groupId) ?? '',
    groupName: textOf(value.groupName),
    name: textOf(value.name),
    isDefault: value.isDefault === true,
  }
}

function readField(value: unknown): FieldPunchDetails | undefined {
  if (!isRecord(value)) return undefined
  const [id, lat, lng] = [idOf(value.id), finiteNumber(value.lat), finiteNumber(value.lng)]
  if (!id || lat === undefined || lng === undefined) return undefined
  const photos = readRows(value.photos, (photo) => {
    const photoId = isRecord(photo) && idOf(photo.id)
    return photoId ? { id: photoId, name: textOf(photo.name) } : undefined
  })
  return { id, approvalId: textOf(value.approvalId), place: textOf(value.place), lat, lng, photos }
}

export function readPunch(value: unknown): AttendancePunch | undefined {
  const at = isRecord(value) ? calendarTime(value.at) : undefined
  if (!isRecord(value) || at === undefined) return undefined
  return { at, status: textOf(value.status), method: textOf(value.method), field: readField(value.field) }
}

/** Whoever has this schedule needn't clock in on any day. */
export const isExempt = ({ exempt, mode }: AttendanceSchedule) => exempt || mode === 'exempt'

export const isOnFullDayLeave = ({ leave }: AttendanceSchedule) => leave?.fullDay === true

/** Whether the day asks for punches. */
export const needsPunches = (schedule: AttendanceSchedule) =>
  schedule.workday && !isExempt(schedule) && !isOnFullDayLeave(schedule)
