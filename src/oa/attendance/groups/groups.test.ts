/*
 * Checks how attendance groups are read, compared, sent and edited, against a simulated relay
 * whose answers live in a changeable `replies` table. `replyWith` builds a raw answer; `office`
 * reads it once into the records an editor starts from and also serves it under the groups
 * address. Tests that replace this entry after building the editor let the relay know something
 * newer than the form does, as when another admin saves meanwhile. Replacing it before the save is
 * what matters, because the expected bodies depend on both the old records and the new answer.
 */
import { expect, test } from 'vitest'
import type { PlatformPosition } from '#platform/plugins/geolocation.ts'
import { heldReply } from '#relay/testRelay.ts'
import { testOffice } from '../../testOffice.ts'
import { AttendanceEditing } from './AttendanceEditing.ts'
import { type AttendanceForm, type EditorKind, startForm } from './attendanceForm.ts'
import { groupRequest, readOfficeArea, settingsRequest } from './attendanceRequests.ts'
import { type OaAttendanceGroup, readAttendanceGroups } from './groupRecords.ts'
import { monthsBefore } from './punchHistory.ts'

/**
 * Today, for every editor here. The thirty days before it run from 2026-04-03 to 2026-05-02, and
 * the holiday test expects both 2026 and 2027 to be asked for.
 */
const day = '2026-05-03'
/**
 * Member ids are the user name with `m-` in front, so an expected body shows whether ids or names
 * were sent.
 */
const member = (username: string, role = 'member') => ({ memberId: `m-${username}`, username, role })
const people = [member('ann', 'owner'), member('ben', 'admin'), member('cai'), member('dan')]
/**
 * A raw group as the relay words it. What is left out is filled in by `readAttendanceGroups`: no
 * default group, 480 required minutes, grace switched off.
 */
const group = (id: string, traits: Partial<OaAttendanceGroup> = {}) => ({
  id,
  name: id,
  mode: 'fixed',
  workStart: '09:00',
  workEnd: '18:00',
  lateGraceMin: 0,
  workdays: [1, 2, 3],
  ...traits,
})

/**
 * `placed` maps user names to group ids, and whoever is not named there falls into `default`.
 * `exempt` takes user names, while `digestTo` within the settings takes member ids. All seven
 * settings have to be present and well formed, or the whole answer is read as undefined.
 */
function replyWith(settings: object = {}, placed: Record<string, string> = {}, exempt: string[] = []) {
  return {
    groups: [group('default', { isDefault: true }), group('day'), group('free', { mode: 'flex' })],
    members: people.map(({ memberId, username }) => ({
      memberId,
      username,
      group: { id: placed[username] ?? 'default' },
      exempt: exempt.includes(username),
    })),
    settings: {
      statsSince: '2026-01-01',
      require: 'any',
      mobileOnly: false,
      remindEmployees: true,
      digestTo: [],
      ips: [{ ip: '203.0.113.7' }, { ip: '203.0.113.8' }],
      geo: null,
      ...settings,
    },
    capabilities: { nextDayGrace: 1 },
  }
}

/**
 * `reply` is read from the same object that the relay serves, so form and relay agree until a test
 * replaces the entry.
 */
function office(settings?: object, placed?: Record<string, string>) {
  const relay = testOffice({ members: people })
  const groups = replyWith(settings, placed)
  const reply = readAttendanceGroups(groups)!
  relay.replies[`GET ${relay.path}/attendance/groups`] = groups
  // The role is loaded before the organisation is handed over. A `groupId` that matches nothing,
  // or none at all, leaves `group` undefined, which for the kind `group` means a new one.
  const editor = async (kind: EditorKind, groupId?: string) => {
    await relay.organisation.reloadRole()
    const { organisation } = relay
    const found = reply.groups.find(({ id }) => id === groupId)
    return new AttendanceEditing({
      organisation,
      reply,
      editor: { kind, group: found },
      day,
      knowsGrace: true,
    })
  }
  return { ...relay, reply, editor }
}

/**
 * The tier with the later times comes first in `grace` on purpose: a request is expected to carry
 * 20:00 before 23:00.
 */
const late = { checkoutAt: '23:00', latestArrival: '13:00' }
const evening = { checkoutAt: '20:00', latestArrival: '10:45' }
const grace = { enabled: true, restDayPolicy: 'discard' as const, tiers: [late, evening] }

// Each row gives a title, the group, the changes to its form and the whole expected body. Names
// lose their outer spaces. Weekdays count as changed even when only their order differs: 2, 3, 1
// against 1, 2, 3. Of the chosen people, `gone` is no member and has no id to send, so only cai is
// added, and dan, who is no longer listed, is removed.
test.each<[string, string, Partial<AttendanceForm>, object]>([
  ['a name', 'free', { name: ' 远程 ' }, { name: '远程' }],
  ['a weekday that was taken off and put back', 'day', { workdays: [2, 3, 1] }, { workdays: [2, 3, 1] }],
  ['a new mode with its hours', 'day', { mode: 'flex' }, { mode: 'flex', requiredMinutes: 480 }],
  [
    'grace in its order',
    'day',
    { nextDayGrace: grace },
    { nextDayGrace: { ...grace, tiers: [evening, late] } },
  ],
  [
    'people who come and go',
    'day',
    { people: ['cai', 'gone'] },
    { members: { add: ['m-cai'], remove: ['m-dan'] } },
  ],
])('a change of a group sends only %s', async (_, id, changes, body) => {
  // Dan starts in `day`, so that the row about people has somebody to remove.
  const { organisation, reply } = office({}, { dan: 'day' })
  await organisation.reloadRole()
  const { members } = organisation.snapshot()
  const changed = reply.groups.find((one) => one.id === id)
  // The changes are laid over an untouched form, so anything else in the body would be a field
  // sent without having been edited.
  const form = { ...startForm({ kind: 'group', group: changed }, reply, members, day), ...changes }
  const request = groupRequest(form, { group: changed, reply, members, knowsGrace: true })
  expect(request).toEqual({ method: 'PATCH', path: `/groups/${id}`, body })
})

// The typed networks keep .8 and drop .7 of the two saved ones, so one removal is all that is
// sent; the line break at the end adds no empty network. For the place, null stands for none given
// and undefined for one that can't be read. Without a typed radius a valid place gets 300.
test('settings are sent as far as they differ, and a place that is none is refused', () => {
  const { reply } = office()
  const form = startForm({ kind: 'location' }, reply, [], day)
  const { body } = settingsRequest(
    { ...form, ips: '203.0.113.8\n' },
    null,
    { kind: 'location' },
    reply.settings,
  )
  expect(body).toEqual({ removeIps: ['203.0.113.7'] })
  expect(readOfficeArea(form)).toBe(null)
  expect(readOfficeArea({ ...form, lat: 'abc', lng: '121' })).toBe(undefined)
  expect(readOfficeArea({ ...form, lat: '31', lng: '121' })).toMatchObject({ lat: 31, radius: 300 })
})

// The shift now ends at 02:00 while the tiers still ask for checkouts at 20:00 and 23:00. The
// agreeing callback doesn't help, since the form itself is refused. An unrelated edit such as the
// name must keep the message; it goes once grace is switched off.
test('grace that no night shift can give is refused in words, until it is put right', async () => {
  const editing = await office().editor('group', 'day')
  editing.edit({ workEnd: '02:00', nextDayGrace: grace })
  expect(await editing.save(async () => true)).toBe(false)
  expect(editing.snapshot().error).toContain('1–10')
  editing.edit({ name: '夜班' })
  expect(editing.snapshot().error).toContain('1–10')
  editing.edit({ nextDayGrace: { ...grace, enabled: false } })
  expect(editing.snapshot().error).toBe('')
})

// Dan moves from `day` to a group that gets its id only from the answer. Saving returns false
// although the group was made, because `started` still waits for a decision; `recalculate` then
// sends the returned id with `applyToday`.
test('whoever has clocked in today by the old rules is judged anew only on request', async () => {
  const { editor, path, replies } = office({}, { dan: 'day' })
  const asked: unknown[] = []
  replies[`POST ${path}/attendance/groups`] = {
    id: 'new',
    alreadyStarted: [{ memberId: 'm-dan', name: 'Dan' }],
  }
  // `push` returns the new length, which is never 0 here, so the expression notes the body and
  // answers with an empty object.
  replies[`POST ${path}/attendance/members`] = (body) => asked.push(body) && {}
  const editing = await editor('group')
  editing.edit({ name: '门店', people: ['dan'] })
  const questions: string[] = []
  // Notes the question and agrees to it at once, as the length after `push` is above 0.
  expect(await editing.save(async (names) => questions.push(names) > 0)).toBe(false)
  expect([questions, editing.snapshot().started]).toEqual([['dan'], [{ memberId: 'm-dan', name: 'Dan' }]])
  expect(await editing.recalculate()).toBe(true)
  expect(asked).toEqual([{ group: 'new', memberIds: ['m-dan'], applyToday: true }])
})

// Both had started under `day`, but the edit keeps only cai there. `recalculate` therefore needs
// two requests, one for each group that people are in after the save: cai under `day`, dan under
// `default`.
test('whoever has left a group is judged by the rules of the default one', async () => {
  const { editor, path, replies } = office({}, { cai: 'day', dan: 'day' })
  const asked: unknown[] = []
  const started = ['cai', 'dan'].map((name) => ({ memberId: `m-${name}`, name }))
  replies[`PATCH ${path}/attendance/groups/day`] = { alreadyStarted: started }
  replies[`POST ${path}/attendance/members`] = (body) => asked.push(body) && {}
  const editing = await editor('group', 'day')
  editing.edit({ workEnd: '19:00', people: ['cai'] })
  await editing.save(async () => true)
  expect(await editing.recalculate()).toBe(true)
  expect(asked).toEqual([
    { group: 'day', memberIds: ['m-cai'], applyToday: true },
    { group: 'default', memberIds: ['m-dan'], applyToday: true },
  ])
})

// Each row holds the first edit, what the relay has after it, the second edit and the body
// expected for that. The second edit returns to values the editor was opened with, so a comparison
// with those would find nothing to send. Only a comparison with the state fetched since shows the
// difference. In the row about the place, network .9 has already arrived, so just `require` is
// sent.
test.each<[string, EditorKind, string, Partial<AttendanceForm>, object, Partial<AttendanceForm>, object]>([
  [
    'the exempt people',
    'roster',
    'POST roster',
    { people: ['cai', 'dan'] },
    replyWith({}, {}, ['cai', 'dan']),
    { people: ['cai'] },
    { exemptMemberIds: ['m-cai'], remindEmployees: true, digestTo: [] },
  ],
  [
    'a reminder',
    'reminders',
    'PATCH settings',
    { remindEmployees: false },
    replyWith({ remindEmployees: false }),
    { remindEmployees: true },
    { remindEmployees: true },
  ],
  [
    'a place, and its network only once',
    'location',
    'PATCH settings',
    { require: 'none', ips: '203.0.113.7 203.0.113.8 203.0.113.9' },
    replyWith({ require: 'none', ips: ['7', '8', '9'].map((end) => ({ ip: `203.0.113.${end}` })) }),
    { require: 'any' },
    { require: 'any' },
  ],
  [
    'the hours of a group',
    'group',
    'PATCH groups/day',
    { workEnd: '19:00' },
    { ...replyWith(), groups: [group('day', { workEnd: '19:00' })] },
    { workEnd: '18:00' },
    { workEnd: '18:00' },
  ],
])('after a lost answer %s can be changed back', async (_, kind, request, first, now, second, sent) => {
  const { editor, path, replies } = office()
  const [method, part] = request.split(' ')
  const asked: unknown[] = []
  // The relay takes over the new state before the first answer fails, as when a request arrives
  // and only its reply is lost. From the second call on it answers normally.
  replies[`${method} ${path}/attendance/${part}`] = (body) => {
    replies[`GET ${path}/attendance/groups`] = now
    return asked.push(body) === 1 ? Promise.reject(new TypeError('Failed to fetch')) : {}
  }
  const editing = await editor(kind, 'day')
  editing.edit(first)
  expect(await editing.save(async () => true)).toBe(false)
  // `busy` must be false again, or the form couldn't be saved a second time.
  expect(editing.snapshot()).toMatchObject({ error: expect.stringContaining('结果未确认'), busy: false })
  editing.edit(second)
  expect(await editing.save(async () => true)).toBe(true)
  expect(asked[1]).toEqual(sent)
})

// `made` is what the relay lists after the lost answer. If the group is there, the first POST
// stays the only one and the later edit goes out as a PATCH; if not, a second POST carries
// everything and nothing is patched.
test.each([
  ['is there all the same', [group('new', { name: '门店' })], 1, [{ workEnd: '19:00' }]],
  ['never arrived', [], 2, []],
])('a new group whose answer got lost is made once, where it %s', async (_, made, posts, patches) => {
  const { count, editor, path, replies } = office()
  const [list, request] = [`GET ${path}/attendance/groups`, `POST ${path}/attendance/groups`]
  const patched: unknown[] = []
  replies[request] = 502
  replies[`PATCH ${path}/attendance/groups/new`] = (body) => patched.push(body) && {}
  const editing = await editor('group')
  // Weekdays and grace minutes equal those that `group` gives the listed one, so the PATCH can
  // differ by `workEnd` alone.
  editing.edit({ name: '门店', workdays: [1, 2, 3], lateGraceMin: 0 })
  expect(await editing.save(async () => true)).toBe(false)
  // While the list can't be read, nobody can tell whether the group exists. This save has to fail
  // without another POST, which the count at the end would show.
  replies[list] = 503
  expect(await editing.save(async () => true)).toBe(false)
  expect(editing.snapshot().error).toContain('结果未确认')
  const { groups, ...rest } = replyWith()
  replies[list] = { ...rest, groups: [...groups, ...made] }
  replies[request] = {}
  editing.edit({ workEnd: '19:00' })
  expect(await editing.save(async () => true)).toBe(true)
  expect([count(request), patched]).toEqual([posts, patches])
})

// A 404 means that the group is already gone, so `remove` reports success.
test('a group that a browser asks twice to delete is deleted', async () => {
  const { editor, path, replies } = office()
  replies[`DELETE ${path}/attendance/groups/day`] = 404
  expect(await (await editor('group', 'day')).remove()).toBe(true)
})

// The window ends the day before today: cai's punch of 2026-05-03 doesn't count, whereas ben's of
// 2026-04-03 lies on its oldest day and does. With no punches at all only ann, the owner, is
// proposed, since otherwise everybody would be exempt.
test.each([
  [
    'those who never came are proposed',
    [{ day: '2026-04-20', who: { username: 'ben' } }],
    ['ann', 'cai', 'dan'],
  ],
  [
    'a first punch of today says nothing yet',
    [
      { day, who: { username: 'cai' } },
      { day: '2026-04-03', who: { username: 'ben' } },
    ],
    ['ann', 'cai', 'dan'],
  ],
  ['where nobody ever clocked in, nobody is', [], ['ann']],
])('at the first start %s', async (_, records, chosen) => {
  const { editor, path, replies } = office({ statsSince: '' })
  replies[`GET ${path}/attendance/records`] = { records }
  const editing = await editor('roster')
  await editing.begin()
  expect(editing.snapshot().form.people).toEqual(chosen)
  // A proposal isn't an edit, so closing the editor loses nothing that somebody typed.
  expect(editing.isDirty).toBe(false)
})

// Two editors wait for the same held history. The untouched one may not save before its proposal
// is there; the edited one may, with ben as chosen.
test('the roster is saved once those who never came are proposed, unless somebody chooses first', async () => {
  const { editor, path, replies } = office({ statsSince: '' })
  const sent: unknown[] = []
  const history = heldReply<object>()
  replies[`GET ${path}/attendance/records`] = () => history.reply
  replies[`POST ${path}/attendance/roster`] = (body) => sent.push(body) && {}
  const [waiting, chosen] = [await editor('roster'), await editor('roster')]
  // Not awaited here, because `begin` waits for the history, which is given only further down.
  const opened = [waiting, chosen].map((editing) => editing.begin())
  chosen.edit({ people: ['ben'] })
  expect(await waiting.save(async () => true)).toBe(false)
  expect(await chosen.save(async () => true)).toBe(true)
  expect(sent).toMatchObject([{ exemptMemberIds: ['m-ben'] }])
  history.give({ records: [{ day: '2026-04-20', who: { username: 'ben' } }] })
  await Promise.all(opened)
  expect(await waiting.save(async () => true)).toBe(true)
  expect(sent[1]).toMatchObject({ exemptMemberIds: ['m-ann', 'm-cai', 'm-dan'] })
})

// The two years are answered separately, and the list is expected to have the days in order.
test('holidays of the next year are listed with those of this one', async () => {
  const { editor, path, replies } = office()
  const spring = { day: '2027-02-06', kind: 'rest', note: '春节' }
  const autumn = { day: '2026-10-01', kind: 'rest', note: '国庆' }
  replies[`GET ${path}/attendance/special-days?year=2026`] = { specialDays: [autumn] }
  replies[`GET ${path}/attendance/special-days?year=2027`] = { specialDays: [spring] }
  const editing = await editor('holidays')
  await editing.begin()
  expect(editing.snapshot().specialDays).toEqual([autumn, spring])
})

// Two searches overlap. The second one finishes first and replaces the typed 30 and 120; then 31
// is typed as latitude. The first search ends last and must change nothing, or 31.2 would be sent.
// What remains is the typed 31 with the found 121.5.
test('the office is saved once the phone knows where it is, unless somebody types that first', async () => {
  const { editor, path, replies } = office()
  const sent: unknown[] = []
  replies[`PATCH ${path}/attendance/settings`] = (body) => sent.push(body) && {}
  const editing = await editor('location')
  const found = heldReply<PlatformPosition>()
  const position = { coords: { latitude: 31.2, longitude: 121.5, accuracy: 10 }, timestamp: 0 }
  const late = editing.locate(() => found.reply)
  editing.edit({ lat: '30', lng: '120' })
  const located = editing.locate(async () => position)
  // Refused because the second search is still running, and its result would otherwise miss the
  // save.
  expect(await editing.save(async () => true)).toBe(false)
  await located
  editing.edit({ lat: '31' })
  found.give(position)
  await late
  await editing.save(async () => true)
  expect(sent).toEqual([{ geo: { lat: 31, lng: 121.5, radius: 300, label: '' } }])
})

// The form knows an empty list and adds ben, while the relay has ann by now. The body joins the
// two instead of sending the form's list alone.
test('whoever adds somebody to the summary takes nobody out whom others have added since', async () => {
  const { editor, path, replies } = office()
  const sent: unknown[] = []
  const editing = await editor('reminders')
  replies[`GET ${path}/attendance/groups`] = replyWith({ digestTo: ['m-ann'] })
  replies[`PATCH ${path}/attendance/settings`] = (body) => sent.push(body) && {}
  editing.edit({ digestTo: ['m-ben'] })
  expect(await editing.save(async () => true)).toBe(true)
  expect(sent).toEqual([{ digestTo: ['m-ben', 'm-ann'] }])
})

// A roster request carries exemptions, summary and reminder together. Dan and the reminder come
// from the form; cai's exemption and ann's place in the summary come from the newer answer.
test('a change of the roster undoes nothing that others have saved since', async () => {
  const { editor, path, replies } = office()
  const sent: unknown[] = []
  const editing = await editor('roster')
  replies[`GET ${path}/attendance/groups`] = replyWith({ digestTo: ['m-ann'] }, {}, ['cai'])
  replies[`POST ${path}/attendance/roster`] = (body) => sent.push(body) && {}
  editing.edit({ people: ['dan'], remindEmployees: false })
  await editing.save(async () => true)
  expect(sent).toEqual([{ exemptMemberIds: ['m-dan', 'm-cai'], digestTo: ['m-ann'], remindEmployees: false }])
})

// Without a chosen group the present one is sent along, so nobody is moved and nobody has to
// agree.
test('whoever needs no clock-in any more stays in their group, and leaves it only when that is agreed', async () => {
  const { editor, path, replies } = office({}, { cai: 'day', dan: 'free' })
  const [sent, questions]: [unknown[], string[]] = [[], []]
  const agree = async (names: string) => questions.push(names) > 0
  replies[`POST ${path}/attendance/members`] = (body) => sent.push(body) && {}
  const editing = await editor('members')
  editing.edit({ people: ['cai'], exempt: true })
  await editing.save(agree)
  expect([sent, questions]).toEqual([[{ usernames: ['cai'], group: 'day', exempt: true }], []])
  // Another admin puts them elsewhere meanwhile.
  replies[`GET ${path}/attendance/groups`] = replyWith({}, { cai: 'default', dan: 'free' })
  // The same form now sends `default`, the group read anew from the relay, and not `day` from when
  // the editor was opened.
  await editing.save(agree)
  expect(sent.pop()).toMatchObject({ group: 'default' })
  editing.edit({ people: ['cai', 'dan'] })
  // Cai is in `default` and dan in `free`, so there is no single group to keep and one has to be
  // chosen.
  expect(await editing.save(agree)).toBe(false)
  editing.edit({ group: 'day' })
  await editing.save(agree)
  // Only dan is asked about: he leaves `free`, while cai comes from the default group. The second
  // body was taken out by `pop`, so `sent[1]` is the third.
  expect(questions).toEqual(['dan'])
  expect(sent[1]).toEqual({ usernames: ['cai', 'dan'], group: 'day', exempt: true })
})

// Thirty days before 2026-03-01 is 2026-01-30, as February has 28 days that year, so three months
// are touched.
test('all months of the last thirty days are looked at', () => {
  expect(monthsBefore('2026-05-03')).toEqual(['2026-04', '2026-05'])
  expect(monthsBefore('2026-03-01')).toEqual(['2026-01', '2026-02', '2026-03'])
})
