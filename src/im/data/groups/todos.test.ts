import { expect, test, vi } from 'vitest'
import { startSandbox } from '../../../../sandbox/server.ts'
import { memoryPhone } from '../testSurroundings.ts'
import { formatDueTime, type GroupTodo, isTodoLate } from './GroupTodos.ts'
import { testGroup } from './testGroup.ts'

/**
 * Registers a `beforeEach`, so it belongs at the top level. `conv` and `username` are replaced
 * before each test and must be read from `it` inside one; taken out here they would still be
 * empty.
 */
const it = testGroup(startSandbox)

test('everybody in the group adds, does and deletes its to-dos', async () => {
  const { openChat, todos } = await it.start()
  openChat.loadOpenedThread(it.conv)
  const list = todos.of(it.conv)
  const shown = () => list.snapshot().rows.map(({ done, text }) => (done ? `${text} ✓` : text))
  // No test step loads the list here, so it has to arrive by itself before anything is added.
  await vi.waitFor(() => expect(list.snapshot().isLoaded).toBe(true))
  const dueAt = Date.now() + 3_600_000
  const water = { text: '带水', dueAt, repeat: 'weekly', remind: ['lin', it.username] } as const
  expect(await list.add(water)).toBeUndefined()
  expect(list.snapshot().rows).toMatchObject([{ ...water, byName: it.username, done: false }])
  it.order('todo', { from: 'lin', conv: it.conv, text: '订车' })
  await vi.waitFor(() => expect(shown()).toEqual(['带水', '订车']))
  // The ids are taken before the changes, as each change replaces the snapshot.
  const [first, second] = list.snapshot().rows
  // The relay does both, but its answers get lost.
  it.order('hinder', { request: 'POST /app/im/todos/done' })
  expect(await list.setDone(second!.id, true)).toBeUndefined()
  it.order('hinder', { request: 'POST /app/im/todos/delete' })
  expect(await list.remove(first!.id)).toBeUndefined()
  expect(shown()).toEqual(['订车 ✓'])
})

test('what the user does to to-dos stays done while lists are late', async () => {
  const list = (await it.start()).todos.of(it.conv)
  const shown = () => list.snapshot().rows.map(({ done, text }) => (done ? `${text} ✓` : text))
  // Reloading after each change shows what survives an outdated list, not just what the change
  // itself drew.
  const after = async (change: () => Promise<unknown>) => {
    await change()
    await list.loadGroupTodos()
    return shown()
  }
  it.order('todo', { from: 'lin', conv: it.conv, text: '订车' })
  await list.loadGroupTodos()
  // From here lists lag by an hour, so the relay's rows lack every change below. 订车 was loaded
  // before and stays known.
  it.order('plain', { lagMs: 3_600_000 })
  await list.loadGroupTodos()
  const [first] = list.snapshot().rows
  const water = { text: '带水', dueAt: 0, repeat: '', remind: [] } as const
  expect(await after(() => list.add(water))).toEqual(['订车', '带水'])
  expect(await after(() => list.setDone(first!.id, true))).toEqual(['订车 ✓', '带水'])
  expect(await after(() => list.setDone(first!.id, false))).toEqual(['订车', '带水'])
  expect(await after(() => list.remove(first!.id))).toEqual(['带水'])
})

test('a to-do whose answer gets lost is there once, and is told to have failed only while nobody can look', async () => {
  // Both starts share this phone; with a fresh one the second start couldn't know of the attempt
  // that went unanswered.
  const phone = memoryPhone()
  const { notice, todos } = await it.start(it.username, phone)
  const list = todos.of(it.conv)
  const water = { text: '带水', dueAt: 0, repeat: '', remind: [] } as const
  const texts = () => list.snapshot().rows.map(({ text }) => text)
  expect(await list.add(water)).toBeUndefined()
  it.order('hinder', { request: 'POST /app/im/todos' })
  expect(await list.add(water)).toBeUndefined()
  // The second 带水 is a to-do of its own although its text is the same, and the lost answer leaves
  // no notice.
  expect([texts(), notice.snapshot().text]).toEqual([['带水', '带水'], ''])

  it.order('hinder', { request: 'POST /app/im/todos' })
  // Now the look at the list fails too, so `add` must report an error even though the relay has
  // the third to-do.
  it.order('hinder', { request: 'GET /app/im/todos', error: '太忙' })
  expect(await list.add(water)).toBeDefined()
  // The app is started anew, and the same is added once more.
  const next = await it.start(it.username, phone)
  // The repeated attempt settles the uncertain one instead of adding to it: two before and one
  // unanswered make 3. After that the same text is a new to-do again, the fourth.
  expect(await next.todos.of(it.conv).add(water)).toBeUndefined()
  await list.loadGroupTodos()
  expect(texts()).toHaveLength(3)
  expect(await list.add(water)).toBeUndefined()
  expect(texts()).toHaveLength(4)
})

test('a list that was asked for before a tick doesn’t undo it', async () => {
  const { signIn, todos } = await it.start()
  const list = todos.of(it.conv)
  await list.add({ text: '带水', dueAt: 0, repeat: '', remind: [] })
  const { ask } = signIn
  let answer = () => {}
  vi.spyOn(signIn, 'ask').mockImplementationOnce(async (...question) => {
    const earlier = await ask(...question)
    await new Promise<void>((resolve) => {
      answer = resolve
    })
    return earlier
  })
  const late = list.loadGroupTodos()
  // Gives the relay time to answer the held question before the tick. Otherwise that answer might
  // already contain the tick and prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 100))
  await list.setDone(list.snapshot().rows[0]!.id, true)
  answer()
  await late
  expect(list.snapshot().rows).toMatchObject([{ text: '带水', done: true }])
})

test('a refused to-do is told, and leaves the list as it was', async () => {
  const { notice, todos } = await it.start()
  expect(await todos.of('g:elsewhere').add({ text: '?', dueAt: 0, repeat: '', remind: [] })).toBe(
    '会话不存在',
  )
  expect(notice.snapshot().text).toBe('会话不存在')
})

/**
 * Months count from zero, so this is 3 May, 12:05 local time. Nine hours earlier is still the same
 * day and needs no date; thirteen hours earlier is 2 May.
 */
const noon = new Date(2026, 4, 3, 12, 5).getTime()
const hour = 3_600_000

test.each([
  [noon, '12:05'],
  [noon - 9 * hour, '03:05'],
  [noon - 13 * hour, '5/2 23:05'],
])('%i is shown as %s', (at, text) => expect(formatDueTime(at, noon)).toBe(text))

// The due moment itself already counts as late, and a `dueAt` of 0 means no due time, not a very
// old one. A repeating to-do stays late after its reminder though it is next due in an hour; being
// done outweighs all of this.
test.each([
  ['due later', { dueAt: noon + 1 }, false],
  ['due now', { dueAt: noon }, true],
  ['without a time', { dueAt: 0 }, false],
  ['due again after a reminder', { dueAt: noon + hour, firedAt: noon }, true],
  ['done in time', { dueAt: noon, done: true }, false],
])('a to-do %s', (_, fields, isLate) =>
  expect(isTodoLate({ done: false, firedAt: 0, ...fields } as GroupTodo, noon)).toBe(isLate),
)
