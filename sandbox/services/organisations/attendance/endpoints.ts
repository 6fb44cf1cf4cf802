/*
 * Shows a phone its own attendance of today, takes punches, and hands out the photos of field
 * punches. A punch is looked up among the receipts, checked, recorded, judged and answered with a
 * receipt, in that order, so that sending it twice counts once. A field punch also goes through
 * readFieldPunch, which ties it to uploaded files and to a trip. Punches and receipts live in the
 * organisation's Attendance, which attendanceHere fetches for each request.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import { listOf, number, object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import { relayFilesOf } from '../../files/relayFiles.ts'
import { officeOf } from '../visit.ts'
import { type Attendance, attendanceOf, type Punch, type PunchKind } from './Attendance.ts'

/** Also the address from which the relay sees every phone: it is that of the office. */
const yourIp = '203.0.113.7'

const place = object({ lat: number, lng: number })

/**
 * Ordinary and field punches share this shape, so nearly everything is optional. Which fields
 * belong together is checked by the punch endpoint and readFieldPunch.
 */
const punchBody = object({
  source: oneOf('mobile'),
  geo: optional(place),
  mode: optional(oneOf('field')),
  approvalId: optional(text),
  kind: optional(oneOf('in', 'out')),
  requestId: optional(text),
  photos: optional(listOf(text)),
})

type PunchBody = ReturnType<typeof punchBody>
type Visit<Body = unknown> = SignedInVisit<Body, unknown>

function attendanceHere(visit: Visit) {
  const office = officeOf(visit)
  return { ...office, attendance: attendanceOf(visit.world, office.organisation) }
}

/**
 * Without a punch this is undefined, so the key vanishes from the JSON reply.
 */
const punchRow = (attendance: Attendance, who: string, day: string, kind: PunchKind, punch?: Punch) =>
  punch && { ...punch, status: attendance.judge(who, day, kind, punch).status }

/**
 * Counts whole minutes, and 0 if there is no first punch or the end lies before it.
 */
const workedBetween = (from: Punch | undefined, until: number) =>
  from ? Math.max(0, Math.floor((until - from.at) / 60_000)) : 0

function dayOf(attendance: Attendance, who: string, now: number) {
  const day = attendance.today
  const schedule = attendance.scheduleOf(who, day)
  const { in: first, out } = attendance.punchesOf(who, day)
  // The time keeps running until somebody clocks out.
  const workedMinutes = workedBetween(first, out?.at ?? now)
  // next is left out when nobody is expected. It stays at out even after a clock-out, because a
  // later punch counts as going again.
  return {
    day,
    schedule,
    ...(attendance.isExpected(who, day) && {
      next: first ? { kind: 'out', label: '下班打卡' } : { kind: 'in', label: '上班打卡' },
    }),
    workedMinutes,
    workedHours: workedMinutes / 60,
    alerts: attendance.alertsOf(who),
  }
}

/** A refusal after which the phone may forget its request. */
function reject({ say }: Visit, requestId: string, zh: string, en: string): never {
  // The return type never matters: it lets the compiler know that trip exists after the check in
  // readFieldPunch.
  throw new Decline(422, say(zh, en), undefined, { outcome: 'rejected', safeToAbandon: true, requestId })
}

/** What a punch away from the office must bring along. */
function readFieldPunch(visit: Visit<PunchBody>, attendance: Attendance, who: string) {
  const { approvalId, geo, kind, photos = [], requestId } = visit.body
  // An incomplete request is a ShapeError, while a missing photo or trip is a rejection that
  // carries the request id.
  if (!approvalId || !geo || !kind || !requestId || photos.length < 1 || photos.length > 5)
    throw new ShapeError('a field punch needs approvalId, kind, requestId, geo and 1 to 5 photos')
  const files = photos.map((id) => relayFilesOf(visit.world).find(id))
  // Ids without a file drop out here, so a shorter list means that a photo is missing.
  const known = files.flatMap((file) => (file ? { id: file.id, name: file.name } : []))
  if (known.length < photos.length) reject(visit, requestId, '现场照片不存在', 'A photo is missing')
  // Only this member's trips of today are searched, so neither a colleague's approval nor one for
  // other days will do.
  const trip = attendance.tripsOf(who, attendance.today).find(({ id }) => id === approvalId)
  if (!trip) reject(visit, requestId, '出差审批已失效', 'The business trip is no longer valid')
  return { id: randomUUID(), approvalId, place: String(trip.form.place), ...geo, photos: known }
}

export const attendanceEndpoints: Endpoints = {
  'GET /app/oa/orgs/:org/attendance': signedIn({}, (visit) => {
    const { attendance, isAdmin, me, organisation } = attendanceHere(visit)
    const { geo, ips, mobileOnly, remindEmployees, require } = attendance.settings
    const { username: who } = me
    const day = attendance.today
    const { in: first, out } = attendance.punchesOf(who, day)
    // The config tells the hours of the first group, whoever asks; the schedule under me is worked
    // out for the member.
    const { workdays, workEnd, workStart } = attendance.groups[0]!
    const trips = attendance.tripsOf(who, day)
    const config = {
      workStart,
      workEnd,
      workdays,
      require,
      mobileOnly,
      hasIps: ips.length > 0,
      hasGeo: !!geo,
    }
    const today = {
      in: punchRow(attendance, who, day, 'in', first),
      out: punchRow(attendance, who, day, 'out', out),
    }
    // The old generation expects workdays as text, so [1, 2, 3] becomes 1,2,3, and gets the
    // networks and the place themselves. The new one only learns whether there are some.
    if (organisation.isOld)
      return { config: { ...config, workdays: workdays.join(','), ips, geo }, today, yourIp }
    return {
      config,
      today,
      me: dayOf(attendance, who, visit.world.clock.now()),
      viewer: { admin: isAdmin },
      capabilities: { groups: true, daily: true, nextDayGrace: 1 },
      yourIp,
      serverReminders: remindEmployees,
      field: {
        eligible: trips.length > 0,
        trips: trips.map(({ form, id, sn }) => ({
          id,
          sn,
          place: form.place,
          start: form.start,
          end: form.end,
        })),
        reason: trips.length > 0 ? '' : visit.say('今天没有已批准的出差', 'No approved business trip today'),
      },
    }
  }),

  'POST /app/oa/orgs/:org/attendance/punch': signedIn({ body: punchBody }, (visit) => {
    const { attendance, me } = attendanceHere(visit)
    const { body, world } = visit
    const { geo, kind: asked, mode, requestId = '' } = body
    const { username: who } = me
    // This comes before the checks, so a repeated request gets its receipt even if the trip has
    // ended since. The user name in the key keeps equal ids of two members apart. Nothing is
    // stored for an empty id, so such punches find no receipt.
    const earlier = attendance.receipts.get(`${who} ${requestId}`)
    if (earlier) return earlier
    const extra = [body.approvalId, asked, body.requestId, body.photos].some((value) => value !== undefined)
    if (!mode && extra) throw new ShapeError('an ordinary punch has only a source and a place')

    const day = attendance.today
    const { in: first } = attendance.punchesOf(who, day)
    // The day's punches decide, not what the phone asked for. Asking for out without an earlier
    // punch records in, and the receipt says mappedFrom out.
    const kind: PunchKind = first ? 'out' : 'in'
    const field = mode && readFieldPunch(visit, attendance, who)
    const at = world.clock.now()
    const punch: Punch = { at, method: field ? 'field' : geo ? 'geo' : 'ip', ...(field && { field }) }
    // Refused punches have thrown by now, so they leave no trace.
    attendance.record(who, day, kind, punch)
    const { minutes, status } = attendance.judge(who, day, kind, punch)
    // first was read before recording, so the punch that opens the day reports 0 worked minutes.
    // The judged minutes count as late for in and as early for out.
    const receipt = {
      kind,
      ...(asked && asked !== kind && { mappedFrom: asked }),
      at,
      status,
      day,
      lateMinutes: kind === 'in' ? minutes : 0,
      earlyMinutes: kind === 'out' ? minutes : 0,
      workedMinutes: workedBetween(first, at),
      missingIn: false,
    }
    if (requestId) attendance.receipts.set(`${who} ${requestId}`, receipt)
    return receipt
  }),

  'GET /app/oa/orgs/:org/attendance/field/:field/files/:photo': signedIn({}, (visit) => {
    const { attendance, isAdmin, me, organisation } = attendanceHere(visit)
    const { field, photo } = visit.path
    // Members who are no admins search only their own records, so a colleague's photo gets the
    // same 404 as one that doesn't exist.
    const whose = isAdmin ? organisation.people.map(({ username }) => username) : [me.username]
    const record = attendance.fieldRecords(whose).find(({ id }) => id === field)
    // The photo must belong to the record before its file is looked up, so knowing the id of some
    // other upload isn't enough.
    const file = record?.photos.some(({ id }) => id === photo) && relayFilesOf(visit.world).find(photo!)
    if (!file)
      throw new Decline(404, visit.say('照片不存在', 'Photo not found'), undefined, {
        errorCode: 'PHOTO_MISSING',
        retryable: false,
      })
    return new Response(new Uint8Array(file.bytes), { headers: { 'content-type': file.mediaType } })
  }),
}
