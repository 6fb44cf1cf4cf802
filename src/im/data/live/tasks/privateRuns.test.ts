/*
 * Checks the path from a reported service state to the chats counted as working: first the parser
 * alone, then the observer on a manual clock, then a whole private run against the sandbox server.
 * The last test also breaks requests on purpose to see what the run reports.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { readConversation } from '#shared/im/conversations.ts'
import { startSandbox } from '../../../../../sandbox/server.ts'
import { testGroup } from '../../groups/testGroup.ts'
import { LiveConvObserver } from './LiveConvObserver.ts'
import { parseServiceStatus } from './serviceStatus.ts'

const it = testGroup(startSandbox)

/**
 * A sound state at work; each case overrides just the fields it is about.
 */
const runtime = (more: object = {}) => ({
  status: 'live',
  validForMs: 8000,
  version: 1,
  observedAt: 1000,
  inProgress: true,
  runId: 'run-1',
  backgroundCount: 2,
  ...more,
})

// The run id and inProgress have to agree: a state at work needs a run, and one at rest must have
// none.
test.each([
  ['as it should be', {}, true],
  ['that holds for no time', { validForMs: 0 }, false],
  ['that holds too long', { validForMs: 15_001 }, false],
  ['of another version', { version: 2 }, false],
  ['at work on nothing', { runId: null }, false],
  ['at rest with a run', { inProgress: false }, false],
  ['at rest', { inProgress: false, runId: null }, true],
])('a state %s', (_, more, isSound) => expect(parseServiceStatus(runtime(more)) !== undefined).toBe(isSound))

test('a chat is at work until nobody says so any more, and an older list changes nothing', async () => {
  const clock = new ManualClock()
  const start = clock.now()
  const live = new LiveConvObserver(clock)
  const row = (id: string, more: object = {}) =>
    readConversation({ id, kind: 'colleague-private', privateActivity: { runtime: runtime(more) } })!
  const working = () => [...live.snapshot().working]
  live.noteList([row('p:1'), row('p:2', { validForMs: 3000 })], start)
  expect(working()).toEqual(['p:1', 'p:2'])
  // p:2 expires after 3000 ms, and the observer's timer fires 20 ms after that, so 3030 is just
  // past it; p:1 holds until 8000.
  await clock.advance(3030)
  expect(working()).toEqual(['p:1'])
  live.note(
    'p:1',
    parseServiceStatus(runtime({ observedAt: 2000, inProgress: false, runId: null })),
    start + 3000,
  )
  expect(working()).toEqual([])
  // Asked for at start + 2000, before the note of start + 3000, so the row is ignored although it
  // says the chat is at work.
  live.noteList([row('p:1')], start + 2000)
  expect(working()).toEqual([])
  live.noteList([row('p:1', { observedAt: 3000 })], start + 3030)
  expect(working()).toEqual(['p:1'])
  // An equal asking time is accepted, and without a service the expiry becomes 0, which ends the
  // work at once.
  live.note('p:1', undefined, start + 3030)
  expect(working()).toEqual([])
})

test('a private chat tells that its computer is at work, and what got lost', async () => {
  const { chats, privateRuns, signIn } = await it.start()
  const content = { colleagueId: 'col-mia', id: 'message-1', text: '好了吗' }
  const conv = String(
    (await signIn.ask('POST', '/app/im/colleague-private/send', { body: content }))?.ok?.conv,
  )
  const run = privateRuns.of(conv, { colleagueId: 'col-mia' })
  const stop = run.subscribe(() => {})
  await vi.waitFor(() => expect(run.snapshot().activity?.service).toBeDefined())
  await chats.refreshConversations()
  it.order('lostTask', { conv })
  run.refresh()
  await vi.waitFor(() => expect(run.snapshot().activity?.unknownTasks).toHaveLength(1))
  const { id } = run.snapshot().activity!.unknownTasks[0]!
  expect(await run.withdraw(id)).toBe('撤下请求已提交，等待原电脑确认')
  const { ask: send } = signIn
  // Each POST goes out twice and only the second answer comes back. By then the reminder is
  // already gone, so dismiss has to reload and find the task missing before it can report success.
  const breaking = vi.spyOn(signIn, 'ask').mockImplementation(async (...request) => {
    if (request[0] === 'POST') await send(...request)
    return send(...request)
  })
  expect(await run.dismiss(id)).toBe('提醒已隐藏，原任务状态未改变')
  breaking.mockRestore()
  await vi.waitFor(() => expect(run.snapshot().activity?.unknownTasks).toEqual([]))
  // The list of unknown tasks is already empty here, so only hasFailed keeps dismiss from
  // reporting success.
  const ask = vi.spyOn(signIn, 'ask').mockResolvedValue({ error: '没有网络' })
  expect(await run.dismiss(id)).toBeUndefined()
  run.refresh()
  await vi.waitFor(() => expect(run.snapshot().hasFailed).toBe(true))
  expect(run.snapshot().activity?.service).toBeUndefined()
  stop()
  ask.mockRestore()
})
