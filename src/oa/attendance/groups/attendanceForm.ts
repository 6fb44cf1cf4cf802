import { isOaAdmin, isOaOwner, type OaMember } from '#shared/office/members.ts'
import { activePeople } from '../../people/memberRules.ts'
import type { NextDayGrace } from '../rules/nextDayGrace.ts'
import { type AttendanceGroupsReply, copyNextDayGrace, type OaAttendanceGroup } from './groupRecords.ts'

export type EditorKind = 'group' | 'members' | 'roster' | 'location' | 'reminders' | 'holidays'

export interface OpenEditor {
  kind: EditorKind
  /** The one that is changed; without it a new one is made. */
  group?: OaAttendanceGroup | undefined
}

/** What the editors of all kinds fill in. */
export interface AttendanceForm {
  name: string
  mode: 'fixed' | 'flex'
  workStart: string
  workEnd: string
  requiredMinutes: number
  lateGraceMin: number
  workdays: readonly number[]
  nextDayGrace: NextDayGrace
  /** The user names of the chosen people. */
  people: readonly string[]
  /** Where these people go; empty until one is chosen. */
  group: string
  exempt: boolean
  remindEmployees: boolean
  /** Member ids. */
  digestTo: readonly string[]
  require: string
  mobileOnly: boolean
  /** One address a line. */
  ips: string
  lat: string
  lng: string
  radius: string
  label: string
  day: string
  holiday: 'rest' | 'work'
  note: string
}

export const mostPeople = 200

/** Who may get the summary. */
export const managersAmong = (members: readonly OaMember[]) =>
  activePeople(members).filter(({ role }) => isOaAdmin(role))

/** The ids of those who are still there. */
export const memberIdsOf = (usernames: readonly string[], members: readonly OaMember[]) => {
  const ids = new Map(activePeople(members).map(({ memberId, username }) => [username, memberId]))
  return usernames.flatMap((username) => ids.get(username) ?? [])
}

function firstPeople(
  { kind, group }: OpenEditor,
  reply: AttendanceGroupsReply,
  members: readonly OaMember[],
) {
  if (group) return reply.members.filter(({ groupId }) => groupId === group.id)
  if (kind !== 'roster') return []
  const exempt = reply.members.filter((member) => member.exempt)
  const owners = reply.settings.statsSince ? [] : activePeople(members).filter(({ role }) => isOaOwner(role))
  return [...exempt, ...owners]
}

export function startForm(
  editor: OpenEditor,
  reply: AttendanceGroupsReply,
  members: readonly OaMember[],
  day: string,
): AttendanceForm {
  const { group } = editor
  const { digestTo, geo, ips, mobileOnly, remindEmployees, require, statsSince } = reply.settings
  const managers = managersAmong(members).map(({ username }) => username)
  return {
    name: group?.name ?? '',
    mode: group?.mode ?? 'fixed',
    workStart: group?.workStart ?? '09:00',
    workEnd: group?.workEnd ?? '18:00',
    requiredMinutes: group?.requiredMinutes ?? 480,
    lateGraceMin: group?.lateGraceMin ?? 0,
    workdays: group?.workdays ?? [1, 2, 3, 4, 5],
    nextDayGrace: copyNextDayGrace(group?.nextDayGrace),
    people: [...new Set(firstPeople(editor, reply, members).map(({ username }) => username))],
    group: '',
    exempt: false,
    remindEmployees: statsSince ? remindEmployees : true,
    digestTo: statsSince ? digestTo : memberIdsOf(managers, members),
    require,
    mobileOnly,
    ips: ips.join('\n'),
    lat: geo ? String(geo.lat) : '',
    lng: geo ? String(geo.lng) : '',
    radius: geo ? String(geo.radius) : '300',
    label: geo?.label ?? '',
    day,
    holiday: 'rest',
    note: '',
  }
}

/** The id of the group that everybody belongs to who is in no other. */
export const defaultGroupOf = ({ groups }: AttendanceGroupsReply) =>
  groups.find(({ isDefault }) => isDefault)?.id ?? ''

/** Where the chosen people go: the group that all of them are in until one is chosen, if there is such. */
export function targetGroup({ group, people }: AttendanceForm, reply: AttendanceGroupsReply) {
  if (group) return group
  const placed = new Map(reply.members.map((member) => [member.username, member.groupId]))
  const [shared = '', ...others] = new Set(
    people.map((username) => placed.get(username) || defaultGroupOf(reply)),
  )
  return others.length > 0 ? '' : shared
}

const exemptIn = ({ members }: AttendanceGroupsReply) =>
  members.flatMap(({ exempt, username }) => (exempt ? username : []))

/** What was added to a list or taken out of it, done to what has become of the list since. */
function mergeLists(before: readonly string[], mine: readonly string[], theirs: readonly string[]) {
  const kept = mine.filter((one) => theirs.includes(one) || !before.includes(one))
  return [...new Set([...kept, ...theirs.filter((one) => !before.includes(one))])]
}

/** A roster as it was filled in, over what others have saved since. */
export function rosterOver(
  form: AttendanceForm,
  before: AttendanceGroupsReply,
  now: AttendanceGroupsReply,
): AttendanceForm {
  const { digestTo, people, remindEmployees } = form
  const isReminderKept = remindEmployees === before.settings.remindEmployees
  return {
    ...form,
    people: mergeLists(exemptIn(before), people, exemptIn(now)),
    digestTo: mergeLists(before.settings.digestTo, digestTo, now.settings.digestTo),
    remindEmployees: isReminderKept ? now.settings.remindEmployees : remindEmployees,
  }
}

/** Those chosen who would leave a group to which somebody has assigned them. */
export function peopleMoving(
  people: readonly string[],
  target: string | undefined,
  reply: AttendanceGroupsReply,
) {
  const assigned = new Set(reply.groups.filter(({ isDefault }) => !isDefault).map(({ id }) => id))
  return reply.members.filter(
    ({ groupId, username }) => people.includes(username) && groupId !== target && assigned.has(groupId),
  )
}

/** With a department's people too; nothing when that is more than can be chosen. */
export function withDepartment(people: readonly string[], members: readonly OaMember[], department: string) {
  const added = activePeople(members).filter(({ deptId }) => deptId === department)
  const all = [...new Set([...people, ...added.map(({ username }) => username)])]
  return all.length > mostPeople ? undefined : all
}
