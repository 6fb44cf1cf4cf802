import { expect, test } from 'vitest'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { readTask } from '../records/task.ts'
import { taskDisplay } from './taskDisplay.ts'
import { isBatchable } from './taskLegs.ts'
import { type TaskActivity, taskSavers } from './taskSavers.ts'
import { parseTaskMentions, taskDateLabel, taskWriteError } from './taskTexts.ts'

const task = (fields: object) => readTask({ id: 'wb-1', text: '订帐篷', ...fields })!
const mia = { kind: 'ai', id: 'mia' }
const work = (state: string, more = {}) => ({ id: 'w', state, canDecide: true, ...more })
const leg = (id: string, state?: string, done = false) => ({
  assignee: { kind: 'ai', id },
  done,
  ...(state && { work: work(state) }),
})
const english = (_: string, text = _) => text
const digest = { activeIds: ['kim'], mentionedIds: ['lee'], latestAt: 5 }

test.each<[string, object, TaskActivity, string, string]>([
  ['nobody has it', {}, {}, 'unassigned', 'Unassigned'],
  ['somebody has it', { assignee: mia }, {}, 'assigned', 'Assigned'],
  [
    'a colleague asks',
    { assignee: mia, work: work('running', { waitingForReply: true }) },
    {},
    'awaiting',
    'Awaiting reply',
  ],
  [
    'it waits for another',
    { assignee: mia, activeFollowups: 1, work: work('pending') },
    {},
    'awaiting',
    'Waiting on collaborator',
  ],
  ['a bot is at work', { assignee: { kind: 'bot', id: 'b' } }, { stage: ['bot:b'] }, 'running', 'Running'],
  [
    'one of three is done',
    { assignments: [leg('a', 'done', true), leg('b', 'running'), leg('c')] },
    {},
    'running',
    '1/3 done · Running',
  ],
  [
    'one of three waits',
    { assignments: [leg('a', 'awaiting'), leg('b'), leg('c')] },
    {},
    'awaiting',
    '3 assignees · Awaiting',
  ],
  [
    'one of two failed',
    { assignments: [leg('a', 'failed'), leg('b')] },
    {},
    'failed',
    '2 assignees · Needs retry',
  ],
  ['it is done', { done: true, activeFollowups: 2 }, { digest }, 'done', 'Completed'],
])('how it stands when %s', (_, fields, activity, key, label) =>
  expect(taskDisplay(task(fields), activity, [], english).status).toEqual({ key, label }),
)

test.each<[string, object, TaskActivity, string[]]>([
  [
    'work of a discussion goes on after the task',
    { done: true, activeFollowups: 2 },
    { digest },
    ['agent:kim'],
  ],
  ['without such work the discussion counts for nothing', { activeFollowups: 0 }, { digest }, []],
  ['a relay that doesn’t tell of such work says nothing against it', {}, { digest }, ['agent:kim']],
  [
    'whose part is done has stopped',
    { assignments: [leg('mia', 'done', true), leg('b')] },
    { stage: ['mia'] },
    [],
  ],
  [
    'unless the discussion goes on',
    { activeFollowups: 1, assignments: [leg('mia', 'done', true)] },
    { stage: ['mia'] },
    ['agent:mia'],
  ],
  ['the parts that run', { assignments: [leg('a', 'running'), leg('b', 'awaiting')] }, {}, ['agent:a']],
])('who is at work: %s', (_, fields, activity, savers) =>
  expect(taskSavers(task(fields), activity).liveAiSavers).toEqual(savers),
)

test.each([
  [{ work: work('awaiting') }, true],
  [{ assignments: [leg('a'), leg('b', 'running')] }, false],
  [{ done: true }, false],
])('it can go to a colleague together with others: %j %s', (fields, can) =>
  expect(isBatchable(task(fields))).toBe(can),
)

test.each([
  ["Error invoking remote method 'x': Error: HTTP 409: stale", /^Some tasks changed/],
  ['409 Invalid operation', /^This relay server/],
  ['Relay 500: disk full', /^disk full$/],
  ['HTTP 502:', /^Action failed/],
  [Object.assign(new Error('已被更新'), { status: 409 }), /^Some tasks changed/],
])('%s is told in the user’s words', (error, text) => expect(taskWriteError(error, english)).toMatch(text))

const member = (name: string): GroupRosterEntry => ({ kind: 'human', id: name, name, subtitle: '' })

test.each([
  ['请 @小明明 和(@小明', ['小明明', '小明']],
  ['mail@小明 @小明 @小明', ['小明']],
  ['没有人', []],
])('"%s" names %j', (text, names) =>
  expect(parseTaskMentions(text, [member('小明'), member('小明明')]).map(({ name }) => name)).toEqual(names),
)

test('whom the user calls otherwise is named as others call them, too', () => {
  const debtor = { ...member('欠钱不还'), realName: '王伟', nickname: '阿伟', aliases: ['David Wang'] }
  const named = (text: string) => parseTaskMentions(text, [debtor]).map(({ id }) => id)
  const names = ['王伟', '阿伟', '欠钱不还', 'David Wang']
  expect(names.map((name) => named(`@${name} 搬桌子`))).toEqual(names.map(() => [debtor.id]))
})

test('a name that two members bear gives a task to neither', () => {
  const [one, other] = [
    { ...member('王伟'), id: 'a' },
    { ...member('王伟'), id: 'b' },
  ]
  const named = (text: string) => parseTaskMentions(text, [one, other, member('林夏')]).map(({ id }) => id)
  expect(named('@王伟 和 @林夏 搬桌子')).toEqual(['林夏'])
})

test('the day of a task, in words while it is near', () => {
  const now = new Date(2026, 0, 2, 9).getTime()
  const label = (...date: [number, number, number]) =>
    taskDateLabel(new Date(...date).getTime(), now, english)
  expect([label(2026, 0, 2), label(2026, 0, 1), label(2025, 11, 30)]).toEqual(['今天', '昨天', '2025-12-30'])
  expect([0, 1000, Number.NaN].map((time) => taskDateLabel(time, now, english))).toEqual(['', '', ''])
})
