/*
 * Checks the path from a computer's raw replies to the lines on screen, and how AssistantWork
 * behaves when replies are late, fail or come after the sign-out. The first tests feed plain rows
 * to the readers and compare the resulting texts. The later ones run a real AssistantWork against
 * the stub from computer(), whose answers, reach and sign-in each test changes as it goes. The
 * last test covers the choice among several sources of a plan.
 */
import { expect, test } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import { HostReplyError, RelayLinkError } from '#relay/errors.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { formatElapsed } from '#shared/text/elapsed.ts'
import type { LiveRun } from '#shared/transcript/liveRun.ts'
import type { SessionMessage, TodoItem } from '#shared/transcript/sessionMessages.ts'
import { AssistantWork, type WorkController } from './AssistantWork.ts'
import { livePlan, storedPlan } from './plan/currentPlan.ts'
import { monitorServiceId, parseMonitorRows, readServiceList, readTask, splitByOwner } from './readWork.ts'
import { formatTokenCount, monitorLine, serviceStateText, taskLine } from './workTexts.ts'

/**
 * Gives back the source text, so the expected lines are those written in the code, whatever the
 * locale.
 */
const tr = (text: string) => text
const place = { host: 'pc', sessionId: 's1', world: 'code' as const }

// Rounding to seconds comes before the split into units: 59,500 ms become 60 s and then 1m 0s, not
// 60s. A negative span, as from clocks that disagree, shows as 0s.
test.each([
  [59_400, '59s'],
  [59_500, '1m 0s'],
  [3_600_000, '1h 0m'],
  [-5, '0s'],
])('%i ms are %s', (ms, text) => expect(formatElapsed(ms)).toBe(text))

test.each([
  [999, '999'],
  [1000, '1.0k'],
  [1_500_000, '1.5M'],
])('%i tokens are %s', (tokens, text) => expect(formatTokenCount(tokens)).toBe(text))

// The clock stands at 10,000 ms. The team started at 5000, so it has run for 5s although it was
// created at 0; the cancelled command takes its 1m 1s from its own end and ignores the clock.
test.each<[string, object, string]>([
  ['a queued command', { status: 'queued', kind: 'command' }, '命令 · 等待执行槽位'],
  [
    'a team at work',
    { status: 'running', agentCount: 3, createdAt: 0, startedAt: 5000, tokens: 1200, toolCalls: 4 },
    'Agent · 3 子智能体 · 5s · 1.2k tokens · 4 次工具',
  ],
  [
    'a command that was cancelled',
    { status: 'cancelled', kind: 'command', createdAt: 0, finishedAt: 61_000 },
    '命令 · 用时 1m 1s · 已取消',
  ],
])('%s', (_, fields, line) => expect(taskLine(readTask({ id: 't', ...fields })!, 10_000, tr)).toBe(line))

test('a computer may answer with a list, with more than that, or not be able to say', () => {
  // One good row among two bad ones: null is no record and the last has no id, so a single service
  // is left, named after its id.
  const rows = [{ id: 'a', alive: true }, null, { label: 'no id' }]
  expect(readServiceList(rows)).toMatchObject({ services: [{ id: 'a', label: 'a' }], monitors: [] })
  expect(readServiceList({ services: rows, monitors: [{ id: 'm' }] })?.monitors).toHaveLength(1)
  expect(readServiceList({ services: [], unreadable: true })).toBeUndefined()
  expect(readServiceList(null)).toBeUndefined()
})

// Exit code 0 goes unmentioned. The reason 'toString' proves that texts are looked up among own
// keys only, as a plain lookup would find the method that each object inherits.
test('what exited says how', () => {
  const stateOf = (fields: object) =>
    serviceStateText(readServiceList([{ id: 'a', ...fields }])!.services[0]!, tr)
  expect(stateOf({ goneReason: 'exited', exitCode: 0 })).toBe('已退出')
  expect(stateOf({ goneReason: 'exited', exitCode: 137 })).toBe('已退出 · 退出码 137')
  expect(stateOf({ goneReason: 'toString' })).toBe('进程已不在')
})

test('monitors tell what they know of themselves', () => {
  // The last two rows must vanish, one for its blank id and one for its kind. The second has no
  // maxWakes, so its line gives the count without a total.
  const rows = [
    { id: 'm', remainingMs: 61_000, wakesUsed: 1, maxWakes: 3 },
    { id: 'n', remainingMs: -4, wakesUsed: 2 },
    { id: ' ' },
    { id: 'o', kind: 'service' },
  ]
  const monitors = parseMonitorRows(rows)
  expect(monitors.map((monitor) => monitorLine(monitor, tr))).toEqual([
    '监听中 · 剩余 1m 1s · 已唤醒 1/3 次',
    '监听中 · 剩余 0s · 已唤醒 2 次',
  ])
  expect(['m', 'monitor:m'].map(monitorServiceId)).toEqual(['monitor:m', 'monitor:m'])
})

// The third service has a session but no world and so ends up unowned, whereas the monitor with
// the same fields is taken to be of the code world.
test('a program needs its world to belong to a conversation, a monitor and a task have the usual one', () => {
  const services = readServiceList([
    { id: 'mine', sessionId: 's1', world: 'code' },
    { id: 'other', sessionId: 's1', world: 'workspace' },
    { id: 'nobody', sessionId: 's1' },
  ])!.services
  const ids = (rows: { id: string }[]) => rows.map(({ id }) => id)
  const { mine, others, unowned } = splitByOwner(services, place)
  expect([mine, others, unowned].map(ids)).toEqual([['mine'], ['other'], ['nobody']])
  expect(splitByOwner(parseMonitorRows([{ id: 'm', sessionId: 's1' }]), place).mine).toHaveLength(1)
})

/**
 * A stub computer with one task and one service. It records what is asked of it, and its replies
 * can be held back, replaced or cut off.
 */
function computer() {
  const changes = new Changes()
  const asked: string[] = []
  const commands: [host: string, method: string, params: object][] = []
  let reach: HostReach = 'there'
  let services: () => unknown = () => [{ id: 'a', alive: true }]
  let notify = () => {}
  // While line holds a promise, replies wait for it; undefined lets them through at once.
  const it = { isSignedIn: true, line: undefined as Promise<void> | undefined }
  const ctl = {
    account: 'lin',
    username: 'lin',
    changes,
    // Read anew on each call, so a test can sign out while a request is under way.
    httpAuth: () => (it.isSignedIn ? { base: '', token: 't' } : null),
    reachOf: () => reach,
    async tasksList() {
      asked.push('tasks.list')
      await it.line
      return [{ id: 't', status: 'running' }]
    },
    taskError: async () => ({}),
    watchHost(_: string, { bgTasks }: { bgTasks: () => void }) {
      notify = bgTasks
      return () => {}
    },
    async command(method: string, params: object, _: undefined, host: string) {
      asked.push(method)
      commands.push([host, method, params])
      await it.line
      return services()
    },
  } as unknown as WorkController
  return {
    it,
    work: new AssistantWork(ctl, place, () => () => {}),
    asked,
    commands,
    notify: () => notify(),
    answers(answer: () => unknown) {
      services = answer
    },
    reach(next: HostReach) {
      // The new state has to be set before the change is told, because listeners read it through
      // reachOf.
      reach = next
      changes.tell()
    },
  }
}

test('notices during a request lead to one more, and none while nobody looks', async () => {
  const { work, asked, notify } = computer()
  const stop = work.subscribe(() => {})
  // All four come in one go, before any reply can arrive, so they have to merge into a single
  // further request.
  for (let n = 0; n < 4; n++) notify()
  await settled()
  // The request under way and the one that follows it; without merging there would be more.
  expect(asked.filter((method) => method === 'services.list')).toHaveLength(2)
  expect(work.snapshot()).toMatchObject({ tasks: [{ id: 't' }], services: [{ id: 'a' }] })
  stop()
})

test('what a computer can’t say stays as it last said it; one that is away is asked on its return', async () => {
  const { work, asked, answers, reach } = computer()
  work.subscribe(() => {})
  await settled()
  // A broken link and a refusal by the computer are told apart: the first sets isUnanswered, the
  // second isUnreadable. Both leave the last known services in place.
  answers(() => Promise.reject(new RelayLinkError('gone')))
  await work.refresh()
  expect(work.snapshot()).toMatchObject({
    services: [{ id: 'a' }],
    isUnreadable: false,
    isUnanswered: true,
  })
  answers(() => Promise.reject(new HostReplyError('locked')))
  await work.refresh()
  expect(work.snapshot()).toMatchObject({ services: [{ id: 'a' }], isUnreadable: true })
  reach('away')
  expect(work.snapshot().isAway).toBe(true)
  // Emptied in place, because the stub goes on writing to this same array.
  asked.length = 0
  await work.refresh()
  expect(asked).toEqual([])
  answers(() => [])
  // No refresh is called after this; the return alone has to bring the new, empty list and clear
  // both flags.
  reach('there')
  await settled()
  expect(work.snapshot()).toMatchObject({
    services: [],
    isUnreadable: false,
    isUnanswered: false,
    isAway: false,
  })
})

test('what a computer tells after the sign-out is nobody’s', async () => {
  const { it, work } = computer()
  let answer = () => {}
  // The executor runs at once, so answer is the real resolver before the requests start and wait
  // on it.
  it.line = new Promise((resolve) => (answer = resolve))
  const asking = Promise.all([work.refresh(), work.loadDetails('t')])
  // The order matters: the requests are already out, the sign-out comes next, and only then do the
  // replies arrive, which have to be dropped.
  it.isSignedIn = false
  answer()
  await asking
  expect(work.snapshot()).toMatchObject({ tasks: [], services: [], details: new Map() })
})

// Undefined means stopped, and a string means not confirmed. The string may be empty when no
// reason came, so a caller has to compare with undefined instead of testing for truth.
test('a stop that wasn’t confirmed says why', async () => {
  const { work, answers } = computer()
  answers(() => ({ stopped: true }))
  expect(await work.stopService('a')).toBeUndefined()
  answers(() => ({ stopped: false, reason: 'busy', pid: 12 }))
  expect(await work.stopService('a')).toBe('busy（pid 12）')
  answers(() => ({ stopped: false }))
  expect(await work.stopService('a')).toBe('')
})

test('what is stopped or cleared is on the conversation’s own computer', async () => {
  const { work, commands } = computer()
  const owner = { sessionId: 's1', world: 'code' as const }
  await work.stopService('monitor:m')
  await work.cancelTask('t')
  await work.clearTasks(owner)
  // Without an owner the parameters are an empty object, which asks for the whole computer.
  await work.clearServices()
  // The readings of services.list that surround the commands are left out, as only the commands
  // and their host matter here.
  expect(commands.filter(([, method]) => method !== 'services.list')).toEqual([
    ['pc', 'services.stop', { id: 'monitor:m' }],
    ['pc', 'tasks.cancel', { id: 't' }],
    ['pc', 'tasks.clearFinished', owner],
    ['pc', 'services.clearFinished', {}],
  ])
})

test('the plan is the last one that the turn, the session or a message tells', () => {
  const todo = (content: string): TodoItem => ({ id: content, content, status: 'pending' })
  // Both tool calls carry this old plan as their result, so the new one can only come from the
  // input of the second call.
  const details = { kind: 'todos' as const, todos: [todo('old')] }
  const live: LiveRun = {
    blocks: [
      { kind: 'tool', tool: { id: 'a', name: 'todo_write', input: {}, details } },
      { kind: 'tool', tool: { id: 'b', name: 'todo_write', input: { todos: [todo('new')] }, details } },
      { kind: 'text', text: 'ok' },
    ],
  }
  const message: SessionMessage = {
    id: 'm',
    role: 'tool',
    content: [{ type: 'tool_result', toolUseId: 'a', content: '', details }],
  }
  // The last call that tells a plan wins, its input goes before its details, and the text block
  // after it is passed over.
  expect(livePlan(live)).toEqual([todo('new')])
  expect(livePlan({ blocks: [] })).toBeUndefined()
  expect(storedPlan({ id: 's', todos: [] }, [message])).toEqual([])
  expect(storedPlan({ id: 's' }, [message])).toEqual([todo('old')])
})
