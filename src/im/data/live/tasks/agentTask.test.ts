/*
 * Runs loose records through readAgentTask and checks what the helpers make of the result: where
 * cards go among messages, how running and waiting time count, and how work is summed up. Most
 * cases share one task builder, so the parser is exercised along with the function under test.
 * Times are passed in as plain numbers, so no clock is involved.
 */
import { expect, test } from 'vitest'
import type { ImMessage } from '#shared/im/messages.ts'
import { activityElapsedMs, readAgentTask, sameAgentStatus } from './agentTask.ts'
import { agentWorkingSummary, withoutBackgroundWork } from './agentWorkingSummary.ts'
import { buildBackgroundWorkGroups } from './backgroundWork.ts'
import { findMentionedNames, placeAgentCards } from './placeAgentCards.ts'

/**
 * Given fields replace the defaults before parsing, so a case can also pass malformed values. The
 * parser returns undefined only for something that isn't a record, hence the assertion.
 */
const task = (fields: object) =>
  readAgentTask({ status: 'running', stage: 'working', name: 'Planner', ...fields })!

const message = (seq: number, body = '', more: Partial<ImMessage> = {}): ImMessage => ({
  seq,
  id: `${seq}`,
  sender: 'lin',
  type: 'text',
  body,
  at: 0,
  ...more,
})

test('a broken record leaves a task that can be drawn', () => {
  expect(readAgentTask(null)).toBeUndefined()
  // The null step is dropped, while the empty object survives as a step with empty texts. Of the
  // options the number goes and the repeated 'a' stays once.
  const broken = { taskId: 7, steps: [null, {}], subTasks: 'none', pendingAsk: { options: [1, 'a', 'a'] } }
  expect(readAgentTask(broken)).toMatchObject({
    name: '',
    steps: [{ detail: '' }],
    subTasks: [],
    pendingAsk: { options: ['a'], canAnswer: false },
  })
})

const loaded = [10, 30, 35, 60].map((seq) => message(seq))

// 33 lies between two loaded messages and goes to 30, the greatest not above it; 70 is past the
// last one, 60, and 5 before the first, 10.
test.each([
  ['at its message', { triggerSeq: 35 }, 35],
  ['after the nearest one before', { triggerSeq: 33 }, 30],
  ['at the end, when its message is still to come', { triggerSeq: 70 }, 'bottom'],
  ['above, when its message is older', { triggerSeq: 5 }, 'above'],
  [
    'at the end all the same, when somebody has to act',
    { triggerSeq: 5, status: 'awaiting', canApprove: true },
    'bottom',
  ],
  ['at the end, when nobody has named it', {}, 'bottom'],
])('a card stands %s', (_, fields, place) => {
  const { above, bottom, bySeq } = placeAgentCards(loaded, [task(fields)])
  const found = above.length ? 'above' : bottom.length ? 'bottom' : [...bySeq.keys()][0]
  expect(found).toBe(place)
})

test('without a message of its own it stands where people have last named that very colleague', () => {
  // Rows 1 and 3 count for the longer name alone, though both fit. Row 4 comes from an agent and
  // row 5 is a system message, so Planner stays at 2.
  const rows = [
    message(1, '@Planner Pro 看一下'),
    message(2, '@Planner 看一下'),
    message(3, '@Planner Pro 好了吗'),
    message(4, '@Planner 我来', { agent: true }),
    message(5, '@Planner', { type: 'system' }),
  ]
  const { bySeq } = placeAgentCards(rows, [task({}), task({ name: 'Planner Pro' })])
  expect([...bySeq].map(([seq, [found]]) => [seq, found?.name])).toEqual([
    [2, 'Planner'],
    [3, 'Planner Pro'],
  ])
  expect(findMentionedNames('a@Planner, @Pro', ['Planner', ''])).toEqual(new Set(['Planner']))
})

test('the time of a task under way goes on, that of a finished one stands', () => {
  expect(activityElapsedMs(task({ tookMs: 65_000 }), 1000, 11_000)).toBe(75_000)
  expect(activityElapsedMs(task({ tookMs: 400, status: 'done' }), 0, 9000)).toBe(400)
  expect(activityElapsedMs(task({}), 0, 9000)).toBeUndefined()
})

test('waiting counts in whole minutes', () => {
  const isSame = (...waited: number[]) => {
    const [one, other] = waited.map((sinceMs) => [task({ sinceMs })])
    return sameAgentStatus(one!, other!)
  }
  // 61 and 65 seconds both round down to one minute, but 59 rounds down to zero.
  expect([isSame(61_000, 65_000), isSame(59_000, 61_000)]).toEqual([true, false])
})

test('work in the background is added up for each colleague, each task once', () => {
  const work = (taskId: string, backgroundTasks: number, activeAgents = 0, more = {}) =>
    task({
      taskId,
      colleagueId: 'a',
      background: true,
      backgroundWork: { backgroundTasks, activeAgents },
      ...more,
    })
  // The second record of task 1 replaces the first, which gives 1 + 2 = 3 for 'a'. Counts of -1
  // and 1.5 are refused by the parser and add nothing.
  const tasks = [
    work('1', 9),
    work('1', 1),
    work('2', 2),
    work('3', 0),
    work('4', -1),
    work('5', 1.5),
    work('6', 4, 0, { status: 'queued' }),
    work('7', 0, 3, { colleagueId: 'b', name: 'Leo' }),
  ]
  expect(buildBackgroundWorkGroups(tasks)).toMatchObject([
    { colleagueId: 'a', background: 3, children: 0, cards: [{}, {}] },
    { colleagueId: 'b', name: 'Leo', background: 0, children: 3 },
  ])
  expect(withoutBackgroundWork(tasks).map(({ taskId }) => taskId)).toEqual(['3', '4', '5', '6'])
})

test('whoever waits for somebody is not called busy', () => {
  const texts = { queued: '排队中', working: '正在处理' }
  const tasks = [
    task({ taskId: '1', currentAction: { label: '核对退款单' }, tookMs: 1000 }),
    task({ stage: 'queued', detail: 'x' }),
    task({ name: 'Leo' }),
    task({ name: '' }),
    task({ status: 'done' }),
    task({ pendingAsk: {} }),
  ]
  // Three entries make a count of 2 because Planner has two of them.
  expect(agentWorkingSummary(tasks, 0, 500, texts)).toEqual({
    count: 2,
    entries: [
      { key: '1', name: 'Planner', label: '核对退款单', tookMs: 1500 },
      { key: 'Planner#1', name: 'Planner', label: '排队中' },
      { key: 'Leo#2', name: 'Leo', label: '正在处理' },
    ],
  })
  expect(agentWorkingSummary([task({ status: 'awaiting', canApprove: true })], 0, 0, texts)).toBeUndefined()
})
