/*
 * Tests how the stage gathers, finishes and drops its cards, how the members' width is clamped and
 * kept, and how a bot's phase and trail are worked out. The first tests call `liveStageItems` with
 * plain values. Those in the middle drive the whole stage through a test relay whose answers are
 * built from the shared `atWork` and `tasks`: a test changes these, tells news and lets the
 * relay's clock run until the cards match. Both are emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { nobodyAtWork } from '../people/rosterFocus.ts'
import { readResult } from '../records/result.ts'
import { readTask } from '../records/task.ts'
import { discussionPresenceOf } from '../results/detail/discussionColleagues.ts'
import { comment, page, refuse, testRelay } from '../results/detail/testRelay.ts'
import { navigationOf } from '../screen/Navigation.ts'
import { spacesOf } from '../spaces/Spaces.ts'
import { cliBotPhaseAt, type TrailEntry, withLabel } from './cliBot.ts'
import { liveStageOf } from './LiveCards.ts'
import { liveStageItems } from './liveStageItems.ts'
import { clampMembersWidth, keptMembersWidth } from './membersWidth.ts'

const nobody = { resultId: undefined, activeIds: [], mentionedIds: [] }
const result = (id: string, more = {}) => readResult({ id, title: id, createdBy: 'agent:c1', ...more })!
const task = (id: string, more = {}) => readTask({ id, text: id, ...more })!
const xiaozhou = { kind: 'ai', id: 'c1', name: '小舟', subtitle: '' } satisfies GroupRosterEntry

const sources = {
  liveTasks: [],
  results: [],
  presence: nobody,
  focus: nobodyAtWork,
  bySaver: new Map([['agent:c1', xiaozhou]]),
}
const workOn = (...work: [string, string[]][]) => ({ ...nobodyAtWork, activeResultMap: new Map(work) })

// The result's maker is agent:c1. In the second row nobody discusses, but b1 isn't the maker, and
// that alone makes it work from a comment. In the third the relay and the discussion both name c1,
// who is still listed once.
test.each([
  ['its maker alone works on it', ['c1'], [], false, ['agent:c1']],
  ['a bot came along', ['c1', 'bot:b1'], [], true, ['agent:c1', 'b1']],
  ['its discussion has woken its maker', ['c1'], ['c1'], true, ['agent:c1']],
])('a card tells who works on a result: %s', (_, active, discussed, fromComment, savers) => {
  const presence = { ...nobody, resultId: 'r1', activeIds: discussed }
  const [item] = liveStageItems({
    ...sources,
    results: [result('r1')],
    focus: workOn(['r1', active]),
    presence,
  })
  expect(item).toMatchObject({ key: 'result:r1', cardId: 'r1', fromComment })
  expect(item!.executors.map(({ saverKey }) => saverKey)).toEqual(savers)
})

test('cards hide keys in addresses and say nothing twice', () => {
  const secret = 'https://files.example.org/a?token=abc'
  // The title of r1 is a bare address and shrinks to its host, while its text gives the summary.
  // For r2 the title and the plain text are both 周报, so the summary is left out.
  const results = [
    result('r1', { title: secret, text: '**周报**\n\n全文' }),
    result('r2', { title: '周报', text: '# 周报' }),
  ]
  const focus = workOn(['r1', ['c1']], ['r2', ['c1']])
  const liveTasks = [{ task: task('wb-1', { text: secret }), liveSavers: ['agent:c1'], fromComment: false }]
  const items = liveStageItems({ ...sources, results, focus, liveTasks })
  expect(items.map(({ key, summary, title }) => [key, title, summary])).toEqual([
    ['task:wb-1', 'files.example.org', undefined],
    ['result:r1', 'files.example.org', '周报 全文'],
    ['result:r2', '周报', undefined],
  ])
})

let relay: ReturnType<typeof testRelay>
let atWork: { colleagueId: string; resultId: string }[]
let tasks: Record<string, object>

beforeEach(() => {
  vi.stubGlobal('window', new EventTarget())
  relay = testRelay()
  atWork = []
  tasks = {}
  relay.answers.versions = ({ id }) => ({ versions: [{ id, title: id, createdBy: 'agent:c1' }] })
  // With an id the answer is one task, otherwise the whole space. `tasks` and `atWork` are read
  // when the request comes, so a test must change them before it tells the news.
  relay.answers.undefined = ({ id }) =>
    id
      ? { task: tasks[String(id)] }
      : { tasks: Object.values(tasks), results: [], runningResults: atWork, workingIds: [] }
})

function openStage() {
  const { workbench } = relay
  const stage = liveStageOf(workbench)
  stage.subscribe(() => {})
  const keys = () => {
    const { current, finished } = stage.snapshot()
    return [current.map(({ key }) => key), finished.map(({ key }) => key)]
  }
  /** After news, which are told a little later. */
  const seen = (check: () => void) =>
    vi.waitFor(async () => {
      // The clock moves inside the retried check, so every try adds another 400 ms and timers that
      // follow one another get their turn.
      await relay.clock.advance(400)
      check()
    })
  // Replaces the work rather than adding to it: naming the next result ends the one before. It
  // resolves once the current cards are these, in this order.
  const work = (...ids: string[]) => {
    atWork = ids.map((resultId) => ({ colleagueId: 'c1', resultId }))
    workbench.news.tell({ records: false, people: false })
    return seen(() => expect(keys()[0]).toEqual(ids.map((id) => `result:${id}`)))
  }
  return { keys, seen, stage, work, workbench }
}

test('a card whose work ends stays as a finished one, three at most, until somebody works again', async () => {
  const { keys, stage, work } = openStage()
  await work('r1')
  for (const next of ['r2', 'r3', 'r4', 'r5']) await work(next)
  // Four results have ended by now. The newest stands first, and r1, the oldest, has fallen out.
  expect(keys()).toEqual([['result:r5'], ['result:r4', 'result:r3', 'result:r2']])
  // This moves r3 back to the current cards and r5 to the front of the finished ones. Two are left
  // there, as r2 doesn't stay to fill the place.
  await work('r3')
  expect(keys()).toEqual([['result:r3'], ['result:r5', 'result:r4']])
  stage.dismissFinished('result:r4')
  expect(keys()[1]).toEqual(['result:r5'])
})

test('neither a discussion that is left nor another space ends any work', async () => {
  const { keys, work, workbench } = openStage()
  await work('r1')
  const presence = discussionPresenceOf(workbench)
  // Only the discussion names c2, while the relay still names c1. Leaving the discussion therefore
  // takes away c2 alone, and the card must stay current.
  presence.tell({ resultId: 'r1', activeIds: ['c2'], mentionedIds: [] })
  await work('r1')
  presence.leave('r1')
  expect(keys()).toEqual([['result:r1'], []])
  // The next space has no work of its own, so r1 must vanish without turning up among the finished
  // cards.
  atWork = []
  spacesOf(workbench).choose('s2')
  await vi.waitFor(() => expect(keys()).toEqual([[], []]))
})

test('whoever is put out of the group sees its work no more, and isn’t told that it was finished', async () => {
  const { keys, seen, work, workbench } = openStage()
  for (const next of ['r1', 'r2']) await work(next)
  // One card of each sort is needed here, because the refusal has to clear both lists.
  expect(keys()).toEqual([['result:r2'], ['result:r1']])
  relay.answers.undefined = () => refuse(403)
  workbench.news.tell()
  await seen(() => expect(keys()).toEqual([[], []]))
})

// Only work that ended well leaves a finished card. The state is laid over a task assigned to c1,
// so `{}` means an assignee without any work. The last three rows take the assignee away: then the
// approval among the replies decides, and without one nothing counts as finished.
test.each([
  ['is done', { work: { id: 'w1', state: 'done' } }, true],
  ['has a question', { work: { id: 'w1', state: 'running', waitingForReply: true } }, false],
  ['has failed', { work: { id: 'w1', state: 'failed' } }, false],
  ['was stopped', {}, false],
  ['has lost its part', { assignee: null }, false],
  ['has done what a note said', { assignee: null }, true, 'done'],
  ['has failed at that', { assignee: null }, false, 'failed'],
])('a colleague who stops: it %s', async (_, state, isFinished, workState?: string) => {
  const approval = { colleagueId: 'c1', taskId: 'w2', status: 'approved', workState }
  const author = { kind: 'human', id: 'p1' }
  relay.answers.replies = () => ({ comments: [{ id: 'n', author, approvals: workState ? [approval] : [] }] })
  const { keys, seen, workbench } = openStage()
  const change = (work: object) => {
    tasks['wb-1'] = { id: 'wb-1', assignee: { kind: 'ai', id: 'c1' }, ...work }
    workbench.news.tell({ records: true, people: false })
  }
  change({ work: { id: 'w1', state: 'running' } })
  await seen(() => expect(keys()).toEqual([['task:wb-1'], []]))
  change(state)
  await seen(() => expect(keys()).toEqual([[], isFinished ? ['task:wb-1'] : []]))
})

test.each([
  ['is done', { workState: 'done' }, true],
  ['has a question', { workState: 'running', waitingForReply: true }, false],
  ['has failed', { workState: 'failed' }, false],
])('a colleague who stops at a result: it %s', async (_, state, isFinished) => {
  // The outcome of work on a result is read from the approvals in its comments. They are there
  // from the start, but r1 stays current until the relay no longer names anybody at it.
  const approvals = [{ colleagueId: 'c1', taskId: 'w1', status: 'approved', ...state }]
  relay.answers.comments = () => page([comment('a', { approvals })])
  const { keys, seen, work, workbench } = openStage()
  await work('r1')
  atWork = []
  workbench.news.tell({ records: false, people: false })
  await seen(() => expect(keys()).toEqual([[], isFinished ? ['result:r1'] : []]))
})

test('a member leads to what they work on', async () => {
  const { stage, work, workbench } = openStage()
  await work('r1')
  // Nothing is being done by c2, so the call returns false and leaves the highlight alone. For c1
  // it returns true and highlights the bare result id, not the card's key.
  expect(stage.focusWorkingMember('agent:c2')).toBe(false)
  expect(navigationOf(workbench).snapshot().highlighted).toBeUndefined()
  expect(stage.focusWorkingMember('agent:c1')).toBe(true)
  expect(navigationOf(workbench).snapshot().highlighted).toBe('r1')
})

// In the first row 500 less 260 leaves 240, under the chosen 300. In the last, 1024 less 260 would
// allow 764, so the fixed upper bound of 380 decides.
test.each([
  ['a narrow view leaves room for the stage', 300, 500, 240],
  ['but the members stay readable', 300, 400, 172],
  ['a broad one doesn’t give them all', 900, 1024, 380],
])('%s', (_, chosen, view, width) => expect(clampMembersWidth(chosen, view)).toBe(width))

test('the members’ width is kept beside those of other layouts, and spoiled ones go', () => {
  const key = 'tovra.workbench.columnSplit'
  // 100 is under the least width of 120 and "wide" is no number, so both are ignored; 300.6
  // becomes 301. The next save drops them from the store as well.
  const store = memoryKeyValue({ [key]: '{"mobileRoster":100,"cards":300.6,"list":"wide"}' })
  const kept = keptMembersWidth(store)
  expect(kept.read()).toBeUndefined()
  kept.save(240)
  expect(store.get(key)).toBe('{"cards":301,"mobileRoster":240}')
  store.set(key, '{"mobileRoster":240}')
  // No width is left after this, so the key itself goes instead of holding an empty record.
  kept.save(undefined)
  expect(store.keys()).toEqual([])
})

// A missing phase lands where `subagent` does, while a made-up word gives 0.
test.each([
  ['subagent', 2],
  [undefined, 2],
  ['writing', 3],
  ['dreaming', 0],
])('a bot in the phase %s', (phase, at) => expect(cliBotPhaseAt(phase)).toBe(at))

test('a bot’s trail has its last four words, none twice in a row', () => {
  // Without the repeats these are a to e, and the limit of four then pushes out a.
  const labels = ['a', 'a', 'b', 'c', 'd', 'e', 'e']
  const trail = labels.reduce<readonly TrailEntry[]>(
    (before, label, at) => withLabel(before, { at, label }),
    [],
  )
  expect(trail.map(({ label }) => label)).toEqual(['b', 'c', 'd', 'e'])
})
