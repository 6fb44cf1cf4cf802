/*
 * Runs `LastWords` against a made-up controller, an in-memory IndexedDB and a clock that moves
 * only when told. The first two tests call `ask` directly; the others call `follow` and drive it
 * by writing to the mirror or sending run notices, then advance the clock by the 1200 ms that it
 * waits. The two that follow use accounts of their own, so they don't share copies of
 * conversations.
 */
import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { mirrorScope, SessionMirror } from '#agent/mirror/SessionMirror.ts'
import { normalizeColleague } from '#people/roster/colleague.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostWatchHandlers } from '#relay/socket/HostNotices.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { LastWords } from './LastWords.ts'

/**
 * The question for last texts carries `ids`, the one for a single conversation carries `id`; the
 * answers tell them apart by that.
 */
interface Asked {
  id?: string
  ids?: readonly string[]
}

function setUp(account: string, answer: (params: Asked) => unknown) {
  const clock = new ManualClock(1000)
  const command = vi.fn(async (_method: string, params: Asked) => answer(params))
  const ctl = {
    account,
    username: account,
    hosts: [{ device: 'mac', name: 'Mac', online: true, version: '3.2.0' }],
    moduleHosts: [],
    cloudAssistTargets: [],
    moduleIdentity: () => undefined,
    command,
    changes: new Changes(),
    httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
    reachOf: () => 'there',
    // Holds one handler at a time, enough as the tests have one computer with a scope to watch or
    // send notices for `mac` alone.
    watchHost(_: string, { run }: HostWatchHandlers) {
      tellRun = run
      return () => {
        tellRun = undefined
      }
    },
  } as unknown as MultiNodeController
  // Declared after `ctl`, which works because `watchHost` touches it only when called, after this
  // line has run.
  let tellRun: HostWatchHandlers['run']
  const runs = (kind: string, sessionId: string) => tellRun?.({ device: 'mac', kind, sessionId })
  const mirror = SessionMirror.forScope(mirrorScope(account, 'mac', 'code'))
  return { clock, command, mirror, runs, words: new LastWords(ctl, clock) }
}

const colleague = (sessionId: string, hostId = 'mac') =>
  normalizeColleague({ id: sessionId || 'nobody', sessionId, hostId })
const mia = colleague('s-mia')
const said = (text: string): SessionMessage[] => [
  { id: 'm', role: 'assistant', content: [{ type: 'text', text }] },
]

test('computers that are there tell what was said last, and only the newest round counts', async () => {
  const replies: ((reply: unknown) => void)[] = []
  const { command, words } = setUp('ann', () => new Promise((resolve) => replies.push(resolve)))
  // Only two of the four are asked about: `away` lives on a computer that isn't in the list of
  // those online, and the last one has no conversation.
  const rows = [mia, colleague('s-leo'), colleague('away', 'pc'), colleague('')]
  const first = words.ask(rows, ['mac'])
  const second = words.ask(rows, ['mac'])
  // The later round is answered first. When the older reply comes after it, its turn is no longer
  // the current one and "old" is dropped.
  replies[1]!({ 's-mia': '**new**:\n- one', 's-leo': '', stranger: 'x' })
  await second
  replies[0]!({ 's-mia': 'old' })
  await first
  expect(command.mock.calls[0]).toEqual(['sessions.lastTexts', { ids: ['s-mia', 's-leo'] }, 15_000, 'mac'])
  // The markup is gone from the text, the empty answer left no entry, and the id that nobody asked
  // for was ignored.
  expect([...words.snapshot().told]).toEqual([[words.keyOf(mia), { text: 'new: one', at: 1000 }]])
})

test('one computer that fails takes nobody else’s words away', async () => {
  const { words } = setUp('ann', ({ ids }) => {
    // Thrown inside an async function, so `ask` sees a rejected command for `mac`, while `pc`
    // answers as usual.
    if (ids?.includes('s-mia')) throw new Error('offline')
    return { 's-leo': 'hi' }
  })
  const leo = colleague('s-leo', 'pc')
  await words.ask([mia, leo], ['mac', 'pc'])
  expect([...words.snapshot().told.keys()]).toEqual([words.keyOf(leo)])
})

test('the phone’s copies speak too, are read again after a change, and brought where one is missing', async () => {
  const { clock, command, mirror, words } = setUp('bea', ({ id }) => ({
    id,
    revision: 1,
    updatedAt: 70,
    messages: said('brought'),
  }))
  const leo = colleague('s-leo')
  // The copy says 50 and the list 90; the later of the two is expected below.
  await mirror.writeSession({ id: 's-mia', revision: 1, updatedAt: 50, messages: said('**copied**') })
  await mirror.writeList([{ id: 's-mia', updatedAt: 90 }], mirror.nextListGeneration())
  const stop = words.follow([mia, leo, colleague('away', 'pc')], ['mac'], 'bea')
  const kept = (row: typeof mia) => words.snapshot().kept.get(words.keyOf(row))
  await vi.waitFor(() => expect(kept(mia)).toEqual({ text: 'copied', at: 90 }))
  // The fetched conversation is in the mirror now, but the view still has the empty text: the
  // write only started the timer, and the clock hasn't moved.
  await vi.waitFor(async () => expect(await mirror.readSession('s-leo')).toBeDefined())
  expect(kept(leo)?.text).toBe('')
  await clock.advance(1200)
  await vi.waitFor(() => expect(kept(leo)).toEqual({ text: 'brought', at: 70 }))
  // The one call was for `s-leo`. `s-mia` had a copy, and the computer of `away` isn't online.
  expect(command).toHaveBeenCalledTimes(1)

  stop()
  await mirror.writeSession({ id: 's-leo', revision: 2, updatedAt: 99, messages: said('unheard') })
  // A write after the stop must not start a new timer.
  expect(clock.pending).toBe(0)
})

test('what a colleague says while nobody has their conversation open shows once they are done', async () => {
  // A request without `ids` gets `undefined`, so nothing is brought into the mirror here.
  const { clock, command, runs, words } = setUp('cal', ({ ids }) => ids && { 's-mia': 'done' })
  const stop = words.follow([mia], ['mac'], 'cal')
  // Neither a start nor the end of a conversation outside the rows may lead to a question.
  runs('start', 's-mia')
  runs('end', 'somebody else')
  await clock.advance(1200)
  expect(words.snapshot().told.size).toBe(0)
  runs('end', 's-mia')
  await clock.advance(1200)
  expect(words.snapshot().told.get(words.keyOf(mia))?.text).toBe('done')

  const { length } = command.mock.calls
  // This end starts the timer, and the stop comes before it runs out, so the number of commands
  // must stay the same.
  runs('end', 's-mia')
  stop()
  await clock.advance(1200)
  expect(command.mock.calls).toHaveLength(length)
})
