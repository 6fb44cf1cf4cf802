import { fieldsOf, filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import type { PunchKind } from '../rules/receipt.ts'
import { type AttendancePunch, type AttendanceSchedule, readPunch, readSchedule } from '../rules/schedule.ts'

/** The punch that the relay expects next, in its own words. */
interface NextPunch {
  kind: PunchKind
  label: string
  note: string
  missingIn: boolean
}

/** A day on which something is missing. */
export interface AttendanceAlert {
  day: string
  /** "missing_in", "absent" and the like. */
  kind: string
  text: string
  /** Somebody decides already about a punch to make up for it. */
  makeupPending: boolean
}

export interface BusinessTrip {
  /** Of the approval. */
  id: string
  sn: string
  place: string
  start: unknown
  end: unknown
}

/** Whether the user may clock in away from the office, and on which trips. */
export interface FieldPunchEligibility {
  eligible: boolean
  trips: readonly BusinessTrip[]
  /** Why not. */
  reason: string
}

/** My day, on relays that compute it. */
interface MyAttendanceDay {
  day: string
  schedule?: AttendanceSchedule | undefined
  next?: NextPunch | undefined
  workedMinutes?: number | undefined
  workedHours?: number | undefined
}

export interface OaAttendanceOverview {
  config: {
    workStart: string
    workEnd: string
    workdays: readonly number[]
    /** Punches are checked for where they come from. */
    isChecked: boolean
    hasIps: boolean
    hasGeo: boolean
  }
  today: { in?: AttendancePunch | undefined; out?: AttendancePunch | undefined }
  me?: MyAttendanceDay | undefined
  alerts: readonly AttendanceAlert[]
  capabilities: Readonly<Record<string, unknown>>
  /** The relay reminds people itself. */
  serverReminders: boolean
  field: FieldPunchEligibility
  /** Whether I manage attendance, if the relay says so. */
  admin?: boolean | undefined
  /** The address from which the relay sees this phone. */
  yourIp?: string | undefined
  /** The rule as it came, which admins edit on older relays. */
  rule: Readonly<Record<string, unknown>>
}

function readNext(value: unknown): NextPunch | undefined {
  if (!isRecord(value) || (value.kind !== 'in' && value.kind !== 'out')) return undefined
  return {
    kind: value.kind,
    label: textOf(value.label),
    note: textOf(value.note),
    missingIn: value.missingIn === true,
  }
}

function readMyDay(value: unknown): MyAttendanceDay | undefined {
  const day = isRecord(value) && filledText(value.day)
  if (!isRecord(value) || !day) return undefined
  return {
    day,
    schedule: readSchedule(value.schedule),
    next: readNext(value.next),
    workedMinutes: finiteNumber(value.workedMinutes),
    workedHours: finiteNumber(value.workedHours),
  }
}

function readAlert(value: unknown): AttendanceAlert | undefined {
  const day = isRecord(value) && filledText(value.day)
  if (!isRecord(value) || !day) return undefined
  return {
    day,
    kind: textOf(value.kind),
    text: textOf(value.text),
    makeupPending: value.makeupPending === true,
  }
}

function readTrip(value: unknown): BusinessTrip | undefined {
  const id = isRecord(value) && filledText(value.id)
  if (!isRecord(value) || !id) return undefined
  return { id, sn: textOf(value.sn), place: textOf(value.place), start: value.start, end: value.end }
}

/** Reads what the relay tells about clocking in; nothing when it is no such answer. */
export function readOverview(value: unknown): OaAttendanceOverview | undefined {
  if (!isRecord(value) || !isRecord(value.config)) return undefined
  const { alerts, capabilities, config, me, serverReminders, viewer, yourIp } = value
  const [today, field] = [fieldsOf(value.today), fieldsOf(value.field)]
  return {
    config: {
      workStart: textOf(config.workStart),
      workEnd: textOf(config.workEnd),
      workdays: readRows(config.workdays, finiteNumber),
      isChecked: config.require === 'any',
      hasIps: config.hasIps === true,
      hasGeo: config.hasGeo === true,
    },
    today: { in: readPunch(today.in), out: readPunch(today.out) },
    me: readMyDay(me),
    alerts: readRows(fieldsOf(me).alerts ?? alerts, readAlert),
    capabilities: fieldsOf(capabilities),
    serverReminders: serverReminders === true,
    field: {
      eligible: field.eligible === true,
      trips: readRows(field.trips, readTrip),
      reason: textOf(field.reason),
    },
    admin: isRecord(viewer) && typeof viewer.admin === 'boolean' ? viewer.admin : undefined,
    yourIp: filledText(yourIp),
    rule: config,
  }
}
