/*
 * Tests the Spaces store without a screen, against a small relay in memory. `start` builds the
 * relay, a manual clock and a store around them; the tests then change the relay's list, hold back
 * an answer or lose it, and look at the store's snapshot. What matters throughout is the order of
 * requests and answers, as an older list must not undo a newer change.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { showToast } from '#ui/layers/toast.ts'
import { readSpace, type SpaceOp, type WorkbenchSpace } from '../records/space.ts'
import type { Workbench } from '../Workbench.ts'
import { openSpace, Spaces } from './Spaces.ts'

// Lets the first test count the notices about a deleted space.
vi.mock('#ui/layers/toast.ts', () => ({ showToast: vi.fn() }))

const space = (id: string, name = id, icon = 'home') => readSpace({ id, name, icon })!

/**
 * A second start with the same `keyValue` acts like a reload: the new store knows only what was
 * remembered. With `loses` set, the relay carries out a creation or deletion and then throws, as
 * if only the answer had got lost.
 */
function start({ keyValue = memoryKeyValue() } = {}) {
  const relay = {
    spaces: [space('', '默认工作台'), space('s1')] as readonly WorkbenchSpace[],
    answer: undefined as undefined | (() => Promise<never>),
    loses: false,
  }
  const api = {
    workbench: {
      spaces: vi.fn(async () => (relay.answer ? relay.answer() : relay.spaces)),
      // A rename is never applied to the list, so a lost one can't be found there afterwards.
      async writeSpace(op: SpaceOp) {
        if (op.op === 'create') relay.spaces = [...relay.spaces, space('new', op.name, op.icon)]
        if (op.op === 'delete') relay.spaces = relay.spaces.filter(({ id }) => id !== op.id)
        if (relay.loses) throw new Error('请求超时')
        return { workbenches: relay.spaces, workbench: relay.spaces.find(({ id }) => id === 'new') }
      },
    },
  }
  const clock = new ManualClock()
  // The news never report anything, so lists are read only when a test or the store itself asks.
  const workbench = { conv: 'g:1', api, news: { on: () => () => {} }, surroundings: { clock, keyValue } }
  return { relay, api, clock, keyValue, spaces: new Spaces(workbench as unknown as Workbench) }
}

test('the open space is remembered, and given up when it is gone; only whoever deletes it isn’t told', async () => {
  const { relay, spaces, keyValue } = start()
  await spaces.refresh()
  spaces.choose('s1')
  expect(start({ keyValue }).spaces.snapshot()).toMatchObject({ isUsable: true, activeId: 's1' })
  relay.spaces = [space('')]
  await spaces.refresh()
  expect(spaces.snapshot().activeId).toBe('')
  expect(start({ keyValue }).spaces.snapshot().activeId).toBe('')
  // Somebody else's deletion is told once, with the name that the space had in the former list.
  expect(vi.mocked(showToast).mock.calls).toEqual([['s1: 工作台已被删除', 6000]])

  const made = await spaces.write({ op: 'create', name: '露营', icon: 'plane' })
  spaces.choose(made!.id)
  await spaces.write({ op: 'delete', id: made!.id })
  expect(spaces.snapshot().activeId).toBe('')
  expect(showToast).toHaveBeenCalledOnce()
})

// Nothing is remembered yet, so `isUsable` starts as false and openSpace would give the empty id;
// `enter` sets it before any list is read.
test('a space that was chosen elsewhere is named to the relay before the group’s spaces are read', () => {
  const { spaces } = start()
  spaces.enter('s1')
  expect(openSpace(spaces.snapshot())).toBe('s1')
})

test('a list that doesn’t know of a new space yet doesn’t throw the user out of it', async () => {
  const { relay, api, clock, spaces } = start()
  await spaces.refresh()
  let answer = (_: readonly WorkbenchSpace[]) => {}
  const old = relay.spaces
  // Only the next reading hangs. It is the store's second request and the creation's answer counts
  // as the third, so when the old list arrives at last, 2 is less than 3 and it is dropped.
  api.workbench.spaces.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const early = spaces.refresh()
  const made = await spaces.write({ op: 'create', name: '露营', icon: 'plane' })
  spaces.choose(made!.id)
  answer(old)
  await early
  // This list is asked for after the creation and still lacks the new space; the change is laid
  // over it for a while. Once the clock has moved on, the relay's list counts as it is.
  relay.spaces = old
  await spaces.refresh()
  relay.loses = true
  await expect(spaces.write({ op: 'rename', id: 's1', name: '海边', icon: 'home' })).rejects.toThrow()
  expect(spaces.snapshot()).toMatchObject({ activeId: 'new', spaces: [{}, {}, { name: '露营' }] })
  await clock.advance(10_000)
  expect(spaces.snapshot().activeId).toBe('')
})

test('a space whose answer got lost is found instead of being made twice', async () => {
  const { relay, spaces } = start()
  await spaces.refresh()
  relay.loses = true
  // The store reads the list again and finds a space that wasn't there before, with the same name
  // and icon. For the deletion it gives the record from its former list.
  expect(await spaces.write({ op: 'create', name: '露营', icon: 'plane' })).toMatchObject({ id: 'new' })
  expect(await spaces.write({ op: 'delete', id: 's1' })).toMatchObject({ id: 's1' })
  await expect(spaces.write({ op: 'rename', id: 'new', name: '海边', icon: 'plane' })).rejects.toThrow(
    '请求超时',
  )
})

// Only 404 and 501 mean that the relay doesn't know spaces. Any other failure, also one without a
// status, leaves the store as it was.
test.each([
  [404, false],
  [501, false],
  [502, true],
  [undefined, true],
])('after a failure with the status %s there are spaces: %s', async (status, isUsable) => {
  const { relay, spaces } = start()
  await spaces.refresh()
  relay.answer = () => Promise.reject(Object.assign(new Error('no'), { status }))
  await spaces.refresh()
  expect(spaces.snapshot().isUsable).toBe(isUsable)
})
