/*
 * Holds the requests that set the rules of attendance: groups and their hours, who belongs where,
 * who is exempt, special days and the ways to punch. Nearly all go through attendanceFor, which
 * also turns away the wrong generation of organisation; only reading special days does without it.
 * Handlers change the shared Attendance in place, and finish their checks before the first change,
 * so that a refused request changes nothing. People are moved between groups by place alone.
 */
import { randomUUID } from 'node:crypto'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import {
  anyText,
  count,
  digits,
  flag,
  listOf,
  number,
  object,
  oneOf,
  optional,
  orNull,
  type Reader,
  ShapeError,
  text,
  trimmed,
} from '../../../core/shape.ts'
import type { Organisation } from '../state.ts'
import { adminOffice, officeOf, refuse } from '../visit.ts'
import { type Attendance, attendanceOf, type ShiftGroup } from './Attendance.ts'
import { dayAfter } from './workingDay.ts'

/**
 * Makes a reader for text of a given form; name is the field that the error message blames. The
 * patterns are anchored at both ends, so a day inside a longer text doesn't pass. They must not
 * have the g flag, with which test would remember its position from one call to the next.
 */
const matching =
  (pattern: RegExp, expected: string): Reader<string> =>
  (value, name) => {
    if (typeof value === 'string' && pattern.test(value)) return value
    throw new ShapeError(`${name} must be ${expected}`)
  }

/**
 * Both hours digits are required, so 9:00 is refused, and 23:59 is the latest time.
 */
const time = matching(/^([01]\d|2[0-3]):[0-5]\d$/, 'a time such as 09:00')
export const day = matching(/^\d{4}-\d\d-\d\d$/, 'a day such as 2026-05-03')
export const month = matching(/^\d{4}-\d\d$/, 'a month such as 2026-05')
/**
 * Looks only at the characters and the length, so it lets through IPv4 and IPv6, with or without a
 * prefix length.
 */
const ipAddress = matching(/^[\da-f.:/]{3,43}$/i, 'an address of a network')

/**
 * Required when a group is created; the PATCH request wraps both in optional.
 */
const hours = {
  mode: oneOf('fixed', 'flex'),
  workdays: listOf(oneOf(0, 1, 2, 3, 4, 5, 6)),
}
const spans = {
  requiredMinutes: optional(count),
  workStart: optional(time),
  workEnd: optional(time),
  lateGraceMin: optional(count),
  nextDayGrace: optional(
    object({
      enabled: flag,
      restDayPolicy: oneOf('discard', 'next_workday'),
      tiers: listOf(object({ checkoutAt: time, latestArrival: time })),
    }),
  ),
}
const names = listOf(text)

type Visit = SignedInVisit<unknown, unknown>

/** What only one of the two generations of relays can do; the other one doesn't know the request. */
export function checkVersion({ say }: Visit, { isOld }: Organisation, version: 'new' | 'old') {
  // Throws if an old organisation gets a new request or the other way round.
  if (isOld !== (version === 'old')) throw new Decline(404, say('接口不存在', 'No such request'))
}

function attendanceFor(visit: Visit, version: 'new' | 'old' = 'new') {
  const { organisation } = adminOffice(visit)
  checkVersion(visit, organisation, version)
  return { organisation, attendance: attendanceOf(visit.world, organisation) }
}

function groupNamed({ say }: Visit, { groups }: Attendance, id: string) {
  const group = groups.find((one) => one.id === id)
  if (!group) throw new Decline(404, say('没有这个考勤组', 'No such attendance group'))
  return group
}

/**
 * For requests that give user names; usernamesOf does the same check for those that give member
 * ids.
 */
function checkPeople(organisation: Organisation, usernames: readonly string[]) {
  for (const username of usernames)
    if (!organisation.member(username)) throw new ShapeError(`body names ${username}, who is no member`)
}

/** The user names of members who are named by their ids. */
const usernamesOf = ({ people }: Organisation, ids: readonly string[]) =>
  ids.map((id) => {
    const member = people.find((one) => one.id === id)
    if (!member) throw new ShapeError(`body names ${id}, which is no member id`)
    return member.username
  })

/**
 * The default group is the first one. New groups are added behind it and it can't be deleted, so
 * groups[0] exists for the code that takes it unasked.
 */
const defaultGroup = ({ groups }: Attendance) => groups[0]!

/** Puts people into a group, and tells who has clocked in today by the rules of before. */
function place(
  { attendance, organisation }: ReturnType<typeof attendanceFor>,
  people: Readonly<Record<string, string>>,
) {
  for (const [username, group] of Object.entries(people)) attendance.placed.set(username, group)
  // The list follows the order of the organisation's people, and falls back on the user name when
  // the real name is empty.
  return organisation.people
    .filter(({ username }) => username in people && attendance.punchesOf(username, attendance.today).in)
    .map(({ id, realName, username }) => ({ memberId: id, name: realName || username }))
}

/**
 * Two names and group g give one entry each, both with the value g. A name that is given twice
 * stays one entry.
 */
const allTo = (usernames: readonly string[], group: string) =>
  Object.fromEntries(usernames.map((username) => [username, group]))

const noGrace = { enabled: false, restDayPolicy: 'discard', tiers: [] }
const usualHours = { workStart: '09:00', workEnd: '18:00', requiredMinutes: 480, lateGraceMin: 0 }

export const attendanceGroupEndpoints: Endpoints = {
  'GET /app/oa/orgs/:org/attendance/groups': signedIn({}, (visit) => {
    const { attendance, organisation } = attendanceFor(visit)
    const { exempt, groups, settings, statsSince } = attendance
    const members = organisation.people.map(({ id, realName, username }) => ({
      memberId: id,
      username,
      realName,
      group: { id: attendance.groupOf(username).id },
      exempt: exempt.has(username),
    }))
    // noGrace is spread before the group, so a group's own nextDayGrace wins. Which group is the
    // default and how many members it has are worked out here and not stored.
    return {
      groups: groups.map((group) => ({
        nextDayGrace: noGrace,
        ...group,
        isDefault: group === defaultGroup(attendance),
        memberCount: members.filter((member) => member.group.id === group.id).length,
      })),
      members,
      settings: { ...settings, statsSince },
      capabilities: { nextDayGrace: 1 },
      problems: [],
    }
  }),

  'POST /app/oa/orgs/:org/attendance/groups': signedIn(
    { body: object({ name: trimmed, ...hours, ...spans, members: object({ usernames: names }) }) },
    (visit) => {
      const office = attendanceFor(visit)
      const { members, ...traits } = visit.body
      checkPeople(office.organisation, members.usernames)
      // A flex group needs its minutes, and 0 counts as lacking; a fixed one needs both start and
      // end.
      const needed = traits.mode === 'flex' ? traits.requiredMinutes : traits.workStart && traits.workEnd
      if (!needed) throw new ShapeError('body lacks the hours of its mode')
      // The traits come after usualHours and win. A flex group that sends only 420 required
      // minutes keeps those and takes 09:00 as its start.
      const group: ShiftGroup = { ...usualHours, ...traits, id: `group-${randomUUID()}` }
      office.attendance.groups.push(group)
      return { id: group.id, alreadyStarted: place(office, allTo(members.usernames, group.id)) }
    },
  ),

  'PATCH /app/oa/orgs/:org/attendance/groups/:group': signedIn(
    {
      body: object({
        name: optional(trimmed),
        mode: optional(hours.mode),
        workdays: optional(hours.workdays),
        ...spans,
        members: optional(object({ add: names, remove: names })),
      }),
    },
    (visit) => {
      const office = attendanceFor(visit)
      const group = groupNamed(visit, office.attendance, visit.path.group!)
      const { members, ...traits } = visit.body
      const { id: defaultId } = defaultGroup(office.attendance)
      // This relies on absent fields having no key in the body. Keys with undefined would get past
      // it, and Object.assign below would wipe the group's values with them.
      if (Object.keys(visit.body).length === 0) throw new ShapeError('body must change something')
      // Removed people go to the default group, so there is nowhere to send those who would be
      // removed from it.
      if (members && group.id === defaultId)
        throw new ShapeError('body must not choose people for the default group')
      // The ids are resolved before the group changes, so an unknown one leaves its name and hours
      // as they were.
      const added = usernamesOf(office.organisation, members?.add ?? [])
      const removed = usernamesOf(office.organisation, members?.remove ?? [])
      Object.assign(group, traits)
      // The removed come last and win: somebody named in both lists ends up in the default group.
      return { alreadyStarted: place(office, { ...allTo(added, group.id), ...allTo(removed, defaultId) }) }
    },
  ),

  'DELETE /app/oa/orgs/:org/attendance/groups/:group': signedIn({}, (visit) => {
    const { attendance } = attendanceFor(visit)
    const group = groupNamed(visit, attendance, visit.path.group!)
    if (group === defaultGroup(attendance)) refuse(visit)
    attendance.groups.splice(attendance.groups.indexOf(group), 1)
  }),

  'POST /app/oa/orgs/:org/attendance/members': signedIn(
    {
      body: object({
        usernames: optional(names),
        memberIds: optional(names),
        group: text,
        applyToday: optional(flag),
        exempt: optional(flag),
      }),
    },
    (visit) => {
      const office = attendanceFor(visit)
      const { applyToday, exempt, memberIds, usernames } = visit.body
      // Two forms are allowed: usernames without applyToday being true, or memberIds with it. The
      // first comparison refuses both lists or neither, the second a list with the wrong
      // applyToday.
      if (!usernames === !memberIds || (memberIds !== undefined) !== (applyToday === true))
        throw new ShapeError('body must have either usernames, or memberIds with applyToday')
      const group = groupNamed(visit, office.attendance, visit.body.group)
      const people = usernames ?? usernamesOf(office.organisation, memberIds!)
      checkPeople(office.organisation, people)
      if (people.length === 0) throw new Decline(400, visit.say('请选择人员', 'Choose somebody'))
      for (const username of people) {
        // Without exempt in the body, neither line runs and everybody keeps the exemption they
        // have.
        if (exempt === true) office.attendance.exempt.add(username)
        if (exempt === false) office.attendance.exempt.delete(username)
      }
      const started = place(office, allTo(people, group.id))
      // With applyToday, nobody is reported as already started.
      return { alreadyStarted: applyToday ? [] : started }
    },
  ),

  'POST /app/oa/orgs/:org/attendance/roster': signedIn(
    { body: object({ exemptMemberIds: names, remindEmployees: flag, digestTo: names }) },
    (visit) => {
      const { attendance, organisation } = attendanceFor(visit)
      const { digestTo, exemptMemberIds, remindEmployees } = visit.body
      const exempt = usernamesOf(organisation, exemptMemberIds)
      // Called only for its check: it throws on an unknown id, and must do so before the
      // exemptions are cleared.
      usernamesOf(organisation, digestTo)
      // The list replaces the old one, so whoever isn't named loses the exemption. The members
      // request changes only those it names.
      attendance.exempt.clear()
      for (const username of exempt) attendance.exempt.add(username)
      Object.assign(attendance.settings, { digestTo, remindEmployees })
      // Set only once, so saving the roster again doesn't move the start. Counting begins on the
      // day after, so if today is 2026-05-03, it stays record_only and 2026-05-04 is the first day
      // judged.
      attendance.statsSince ||= dayAfter(attendance.today)
    },
  ),

  'PATCH /app/oa/orgs/:org/attendance/settings': signedIn(
    {
      body: object({
        require: optional(oneOf('none', 'any')),
        mobileOnly: optional(flag),
        remindEmployees: optional(flag),
        digestTo: optional(names),
        geo: optional(orNull(object({ lat: number, lng: number, radius: number, label: anyText }))),
        addIps: optional(listOf(object({ ip: ipAddress }))),
        removeIps: optional(names),
      }),
    },
    (visit) => {
      const { attendance, organisation } = attendanceFor(visit)
      // Both lists are taken out of changes, so they don't end up as settings of their own. A geo
      // of null clears the place, while an absent one leaves it alone.
      const { addIps = [], removeIps = [], ...changes } = visit.body
      if (Object.keys(visit.body).length === 0) throw new ShapeError('body must change something')
      usernamesOf(organisation, changes.digestTo ?? [])
      // Removing comes before adding, so an address in both lists stays.
      const kept = attendance.settings.ips.filter(({ ip }) => !removeIps.includes(ip))
      Object.assign(attendance.settings, changes, { ips: [...kept, ...addIps] })
    },
  ),

  'GET /app/oa/orgs/:org/attendance/special-days': signedIn({ query: object({ year: digits }) }, (visit) => {
    const { specialDays } = attendanceOf(visit.world, officeOf(visit).organisation)
    // Days start with their year, so 2026 finds 2026-05-03. The filter makes a new array, and
    // sorting it leaves the map's own order as it was.
    const days = [...specialDays.values()].filter((special) =>
      special.day.startsWith(String(visit.query.year)),
    )
    return { specialDays: days.sort((a, b) => a.day.localeCompare(b.day)) }
  }),

  'POST /app/oa/orgs/:org/attendance/special-days': signedIn(
    {
      body: object({
        set: optional(listOf(object({ day, kind: oneOf('rest', 'work'), note: anyText }))),
        remove: optional(listOf(day)),
      }),
    },
    (visit) => {
      const { specialDays } = attendanceFor(visit).attendance
      const { remove, set } = visit.body
      // An empty list counts as given, so it passes and changes nothing.
      if (!set === !remove) throw new ShapeError('body must have either set or remove')
      // The map is keyed by day: setting a day again replaces its kind and note, and the last one
      // wins within a list. Removing a day that isn't there does nothing.
      for (const special of set ?? []) specialDays.set(special.day, special)
      for (const one of remove ?? []) specialDays.delete(one)
    },
  ),

  'POST /app/oa/orgs/:org/attendance/config': signedIn(
    {
      body: object({
        workStart: time,
        workEnd: time,
        workdays: hours.workdays,
        require: oneOf('none', 'any'),
        mobileOnly: flag,
        ips: listOf(object({ ip: ipAddress, label: anyText })),
        geo: optional(object({ lat: number, lng: number, radius: number, label: anyText })),
      }),
    },
    (visit) => {
      const { attendance } = attendanceFor(visit, 'old')
      // Here the whole configuration is replaced, so an absent geo becomes null and clears the
      // place, unlike in the settings request.
      const { geo = null, ips, mobileOnly, require, ...rule } = visit.body
      // rule holds what is left, the hours and workdays, which belong to the default group rather
      // than to the settings.
      Object.assign(defaultGroup(attendance), rule)
      Object.assign(attendance.settings, { geo, ips, mobileOnly, require })
    },
  ),
}
