import { filledText, finiteNumber, idOf, isRecord, readRows, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { GraceTier, NextDayGrace } from '../rules/nextDayGrace.ts'

/** People who work by the same hours. */
export interface OaAttendanceGroup {
  id: string
  name: string
  /** Holds everybody who is in no other group. */
  isDefault: boolean
  mode: 'fixed' | 'flex'
  workStart: string
  workEnd: string
  /** What a day asks for where the hours are free. */
  requiredMinutes: number
  lateGraceMin: number
  /** 0 is Sunday. */
  workdays: readonly number[]
  nextDayGrace: NextDayGrace
  memberCount: number
}

interface GroupedMember {
  memberId: string
  username: string
  realName: string
  /** Of the group. */
  groupId: string
  /** Needn't clock in. */
  exempt: boolean
}

/** Where people may clock in, within so many metres. */
export interface OfficeArea {
  lat: number
  lng: number
  radius: number
  label: string
}

export interface OaAttendanceSettings {
  /** From this day on missing punches count; empty until somebody has confirmed who has to clock in. */
  statsSince: string
  /** "none" or "any"; another relay may know more. */
  require: string
  mobileOnly: boolean
  remindEmployees: boolean
  /** Member ids. */
  digestTo: readonly string[]
  ips: readonly string[]
  geo: OfficeArea | null
}

export interface AttendanceProblem {
  code: string
  account: string
  day: string
}

export interface AttendanceGroupsReply {
  groups: readonly OaAttendanceGroup[]
  members: readonly GroupedMember[]
  settings: OaAttendanceSettings
  /** Whether the relay knows next-day grace, if it says so. */
  knowsGrace: boolean | undefined
  problems: readonly AttendanceProblem[]
}

export interface SpecialDay {
  day: string
  kind: 'rest' | 'work'
  note: string
}

const isText = (value: unknown) => typeof value === 'string'

export const knowsNextDayGrace = ({ nextDayGrace }: Readonly<Record<string, unknown>>) =>
  typeof nextDayGrace === 'number' && nextDayGrace >= 1

function readTier(value: unknown): GraceTier | undefined {
  const { checkoutAt, latestArrival } = isRecord(value) ? value : {}
  return typeof checkoutAt === 'string' && typeof latestArrival === 'string'
    ? { checkoutAt, latestArrival }
    : undefined
}

/** A copy of a group's setting that may be changed; one that is switched off where there is none. */
export function copyNextDayGrace(value: unknown): NextDayGrace {
  const { enabled, restDayPolicy, tiers } = isRecord(value) ? value : {}
  return {
    enabled: enabled === true,
    restDayPolicy: restDayPolicy === 'next_workday' ? restDayPolicy : 'discard',
    tiers: readRows(tiers, readTier),
  }
}

function readGroup(value: unknown): OaAttendanceGroup | undefined {
  const id = isRecord(value) && idOf(value.id)
  if (!isRecord(value) || !id) return undefined
  return {
    id,
    name: givenName(value.name) ?? '',
    isDefault: value.isDefault === true,
    mode: value.mode === 'flex' ? 'flex' : 'fixed',
    workStart: filledText(value.workStart) ?? '09:00',
    workEnd: filledText(value.workEnd) ?? '18:00',
    requiredMinutes: finiteNumber(value.requiredMinutes) ?? 480,
    lateGraceMin: finiteNumber(value.lateGraceMin) ?? 0,
    workdays: readRows(value.workdays, finiteNumber),
    nextDayGrace: copyNextDayGrace(value.nextDayGrace),
    memberCount: finiteNumber(value.memberCount) ?? 0,
  }
}

function readMember(value: unknown): GroupedMember | undefined {
  const memberId = isRecord(value) && idOf(value.memberId)
  if (!isRecord(value) || !memberId) return undefined
  return {
    memberId,
    username: textOf(value.username),
    realName: givenName(value.realName) ?? '',
    groupId: (isRecord(value.group) && idOf(value.group.id)) || '',
    exempt: value.exempt === true,
  }
}

function readArea(value: unknown): OfficeArea | undefined {
  const { label, ...numbers } = isRecord(value) ? value : {}
  const [lat, lng, radius] = [numbers.lat, numbers.lng, numbers.radius].map(finiteNumber)
  if (lat === undefined || lng === undefined || radius === undefined) return undefined
  return { lat, lng, radius, label: textOf(label) }
}

const readIp = (value: unknown) => (isRecord(value) ? filledText(value.ip) : undefined)

/** Settings are saved as a whole form, so half of them is nothing to begin with. */
function readSettings(value: unknown): OaAttendanceSettings | undefined {
  if (!isRecord(value)) return undefined
  const { digestTo, ips, mobileOnly, remindEmployees, require, statsSince } = value
  const geo = value.geo === null ? null : readArea(value.geo)
  if (typeof statsSince !== 'string' || typeof require !== 'string' || geo === undefined) return undefined
  if (typeof mobileOnly !== 'boolean' || typeof remindEmployees !== 'boolean') return undefined
  if (!Array.isArray(digestTo) || !digestTo.every(isText)) return undefined
  if (!Array.isArray(ips) || !ips.every((row) => isRecord(row) && isText(row.ip))) return undefined
  return { statsSince, require, mobileOnly, remindEmployees, digestTo, ips: readRows(ips, readIp), geo }
}

const readProblem = (value: unknown): AttendanceProblem | undefined =>
  isRecord(value) && typeof value.problem === 'string'
    ? { code: value.problem, account: textOf(value.account), day: textOf(value.day) }
    : undefined

/** Reads the groups of an organisation with all that belongs to them; nothing when it is no such answer. */
export function readAttendanceGroups(reply: Record<string, unknown>): AttendanceGroupsReply | undefined {
  const settings = readSettings(reply.settings)
  if (!settings || !Array.isArray(reply.groups) || !Array.isArray(reply.members)) return undefined
  const capabilities = isRecord(reply.capabilities) ? reply.capabilities : undefined
  return {
    groups: readRows(reply.groups, readGroup),
    members: readRows(reply.members, readMember),
    settings,
    knowsGrace: capabilities && 'nextDayGrace' in capabilities ? knowsNextDayGrace(capabilities) : undefined,
    problems: readRows(reply.problems, readProblem),
  }
}

export function readSpecialDay(value: unknown): SpecialDay | undefined {
  if (!isRecord(value) || typeof value.day !== 'string') return undefined
  if (value.kind !== 'rest' && value.kind !== 'work') return undefined
  return { day: value.day, kind: value.kind, note: textOf(value.note) }
}
