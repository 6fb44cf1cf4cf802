/*
 * Tests how windows that show the same conversation share unfinished work through one key-value
 * store. Two objects over the same memory storage stand for two windows, so what one writes has to
 * reach the other through that storage. The first test drives OtherWindows with a fake set of
 * windows and counts its callbacks; the rest check that queues and cancelled orders merge changes
 * instead of overwriting them from an older copy.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { LocalQueue } from '../sending/LocalQueue.ts'
import { UnheardOrders } from '../session/UnheardOrders.ts'
import { OtherWindows } from './OtherWindows.ts'
import { noteUnfinished, unfinishedKey } from './unfinished.ts'

const place = { id: 's1', host: 'pc' }

test('what another window has unfinished is its own until it is closed or leaves the conversation', async () => {
  const storage = memoryKeyValue()
  const takeOver = vi.fn()
  const othersAreDone = vi.fn()
  let close = () => {}
  const closed = new Promise<void>((resolve) => {
    close = resolve
  })
  // As isAwake keeps answering true, the wait for another window can end only through close().
  const windows = { own: 'here', whenClosed: () => closed, isAwake: async () => true }
  const clock = new ManualClock()
  const others = new OtherWindows({ storage, account: 'lin', place, windows, clock, takeOver, othersAreDone })
  const note = async (window?: string) => {
    noteUnfinished(storage, 'lin', { ...place, window }, true)
    others.follow(unfinishedKey('lin'))
    await settled()
    return takeOver.mock.calls.length
  }
  // Its own window is ignored, the first 'there' starts a wait, and the second finds that wait
  // already running, so close() leads to one takeover, not two.
  expect([await note('here'), await note('there'), await note('there')]).toEqual([0, 0, 0])
  close()
  await settled()
  expect(takeOver).toHaveBeenCalledOnce()
  // Without a window the conversation counts as left, so it is taken over at once, with no wait.
  expect(await note()).toBe(2)
  noteUnfinished(storage, 'lin', place, false)
  await others.look()
  expect([takeOver.mock.calls.length, othersAreDone.mock.calls.length]).toEqual([2, 1])
})

test('a queue finds what another window has left, and not the message whose turn begins here', async () => {
  const storage = memoryKeyValue()
  const [here, there] = [new LocalQueue(storage, 'q', 'lin'), new LocalQueue(storage, 'q', 'lin')]
  here.add('a', { text: 'first' })
  here.begin()
  there.add('b', { text: 'second' })
  await here.readAgain()
  expect(here.snapshot()).toMatchObject({ held: false, entries: [{ id: 'b' }] })
})

test('a message that another window has rewritten and holds back stays so, whatever is added here', () => {
  const storage = memoryKeyValue()
  const open = () => new LocalQueue(storage, 'q', 'lin')
  open().add('a', { text: 'buy it' })
  // Both are opened before the rewrite, so there has still read 'buy it' when it adds its own
  // message.
  const [here, there] = [open(), open()]
  here.rewrite('a', 'leave it')
  here.hold()
  there.add('b', { text: 'and then' })
  there.subscribe(() => {})
  const left = { held: true, entries: [{ text: 'leave it' }, { text: 'and then' }] }
  expect([open().snapshot(), there.snapshot()]).toMatchObject([left, left])
  expect(there.begin()).toBeUndefined()
  there.hold(false)
  expect(there.begin()).toMatchObject({ text: 'leave it' })
})

test('a message that another window has sent or deleted no longer waits in the one that put it into the queue', () => {
  const storage = memoryKeyValue()
  const here = new LocalQueue(storage, 'q', 'lin')
  here.add('a', { text: 'buy it' })
  here.add('b', { text: 'and this' })
  const there = new LocalQueue(storage, 'q', 'lin')
  there.remove('a')
  // No readAgain comes first: begin itself must notice that 'a' is gone.
  expect(here.begin()).toMatchObject({ text: 'and this' })
})

test('what somebody has cancelled in one window isn’t forgotten when they cancel something else in another', () => {
  const storage = memoryKeyValue()
  const open = () => new UnheardOrders(storage, 'cancels')
  const [here, there] = [open(), open()]
  here.begin('a')
  there.begin('b')
  there.settle('b')
  expect(open().unheard).toEqual(['a'])
  here.settle('a')
  // Once the last order is settled the key itself is removed, not left with an empty list.
  expect(storage.keys()).toEqual([])
})
