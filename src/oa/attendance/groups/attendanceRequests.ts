/*
 * Turns a filled-in form into the method, path and body of a request, without sending it. A new
 * group is sent whole; groups and settings that exist are compared with what the relay has told,
 * and only differences go out. The office has to pass `readOfficeArea` first, as `settingsRequest`
 * takes the place already read and doesn't check it again.
 */
import type { OaMember } from '#shared/office/members.ts'
import { parseNextDayGrace } from '../rules/nextDayGrace.ts'
import { type AttendanceForm, memberIdsOf, type OpenEditor } from './attendanceForm.ts'
import {
  type AttendanceGroupsReply,
  copyNextDayGrace,
  type OaAttendanceGroup,
  type OaAttendanceSettings,
  type OfficeArea,
} from './groupRecords.ts'

/** What is asked of the relay; the path goes on from that of the organisation's attendance. */
export interface AttendanceRequest {
  method: string
  path: string
  body?: object
}

/**
 * The order of keys and of list items counts, as both end up in the text.
 */
const differs = (a: unknown, b: unknown) => JSON.stringify(a) !== JSON.stringify(b)

/** The fields that aren't what they were. */
const changesOf = (now: object, before: object) =>
  Object.fromEntries(
    Object.entries(now).filter(([key, value]) => differs(value, before[key as keyof typeof before])),
  )

interface GroupContext {
  group: OaAttendanceGroup | undefined
  reply: AttendanceGroupsReply
  members: readonly OaMember[]
  /** The relay can do with next-day grace. */
  knowsGrace: boolean
}

/**
 * The id is encoded so that a slash in it can't split the path.
 */
export const groupPath = ({ id }: OaAttendanceGroup) => `/groups/${encodeURIComponent(id)}`

/** Makes a group, or changes what differs of one. It throws a `NextDayGraceError`. */
export function groupRequest(form: AttendanceForm, context: GroupContext): AttendanceRequest {
  const { group, knowsGrace, members, reply } = context
  const { lateGraceMin, mode, people, requiredMinutes, workdays, workEnd, workStart } = form
  const hours = mode === 'flex' ? { requiredMinutes } : { workStart, workEnd }
  // Parsed only for fixed hours on a relay that knows grace; otherwise the field is left out
  // altogether.
  const grace = mode === 'fixed' && knowsGrace && parseNextDayGrace(form.nextDayGrace, { workStart, workEnd })
  const body = {
    name: form.name.trim(),
    mode,
    workdays,
    ...hours,
    ...(mode === 'fixed' && { lateGraceMin }),
    ...(grace && { nextDayGrace: grace }),
  }
  if (!group) return { method: 'POST', path: '/groups', body: { ...body, members: { usernames: people } } }

  // Copied in the same way as `startForm` does it, so that both sides of the comparison have one
  // shape.
  const before = { ...group, nextDayGrace: copyNextDayGrace(group.nextDayGrace) }
  const assigned = reply.members.filter(({ groupId }) => groupId === group.id).map(({ username }) => username)
  // With a and b assigned and b and c chosen, c is added and a removed. Those no longer active
  // have no id here and appear in neither list.
  const moved = {
    add: memberIdsOf(
      people.filter((username) => !assigned.includes(username)),
      members,
    ),
    remove: memberIdsOf(
      assigned.filter((username) => !people.includes(username)),
      members,
    ),
  }
  const isMoving = !group.isDefault && moved.add.length + moved.remove.length > 0
  // A change of mode sends its hours even if they equal the old ones: going to flex with 480
  // minutes unchanged still sends the 480.
  return {
    method: 'PATCH',
    path: groupPath(group),
    body: {
      ...changesOf(body, before),
      ...(mode !== group.mode && hours),
      ...(isMoving && { members: moved }),
    },
  }
}

/**
 * Text that is no number gives NaN, which fails the comparison and so is refused like 91 for a
 * latitude.
 */
const within = (text: string, limit: number) => {
  const number = Number(text)
  return Math.abs(number) <= limit ? number : undefined
}

/** The office as it was typed: null for none, and nothing when it is no place. */
export function readOfficeArea({ label, lat, lng, radius }: AttendanceForm): OfficeArea | null | undefined {
  // Has to come before the numbers are read, since `Number` turns blank text into 0, which would
  // pass as a coordinate.
  if (!lat.trim() || !lng.trim()) return null
  const [latitude, longitude, metres] = [within(lat, 90), within(lng, 180), Number(radius)]
  if (latitude === undefined || longitude === undefined || !(metres > 0 && metres < Infinity))
    return undefined
  return { lat: latitude, lng: longitude, radius: metres, label }
}

/** What differs of the settings, for the rules of where to clock in or for the reminders. */
export function settingsRequest(
  form: AttendanceForm,
  geo: OfficeArea | null,
  { kind }: OpenEditor,
  settings: OaAttendanceSettings,
): AttendanceRequest {
  const { digestTo, mobileOnly, remindEmployees, require } = form
  const request = { method: 'PATCH', path: '/settings' }
  if (kind === 'reminders') return { ...request, body: changesOf({ remindEmployees, digestTo }, settings) }
  // Addresses go out as additions and removals: with a and b saved and b, c, c typed, c is added
  // and a removed, while b isn't mentioned.
  const listed = [...new Set(form.ips.split(/\s+/).filter(Boolean))]
  const added = listed.filter((ip) => !settings.ips.includes(ip))
  const removed = settings.ips.filter((ip) => !listed.includes(ip))
  return {
    ...request,
    body: {
      ...changesOf({ require, mobileOnly, geo }, settings),
      ...(added.length > 0 && { addIps: added.map((ip) => ({ ip })) }),
      ...(removed.length > 0 && { removeIps: removed }),
    },
  }
}
