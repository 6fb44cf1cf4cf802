/*
 * Checks that a rename or removal made on the phone stays in force until the relay's list shows
 * it, contradicts it or has gone on too long without it. The lists passed to settle play the
 * relay's part, and the calls of the mocked send show how often it was told. Order matters in
 * settle: it drops closed edits before it tells the relay about the rest.
 */
import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { computer } from '../scriptedRelay.ts'
import { HostEdits } from './HostEdits.ts'

const mac = computer('mac', { name: 'Mac', online: false })
const pc = computer('pc', { name: 'PC' })

test.each([
  ['a new name', (edits: HostEdits) => edits.rename('mac', 'Study', 'Mac'), [{ ...mac, name: 'Study' }, pc]],
  ['a computer that goes', (edits: HostEdits) => edits.forget('mac'), [pc]],
])('%s is told over each new socket until the relay’s own list shows it', (_, edit, wanted) => {
  const send = vi.fn(() => true)
  const clock = new ManualClock()
  const edits = new HostEdits(send, clock)
  edit(edits)
  // This attempt can't leave, so toldAt stays unset and the second tell sends again; the third
  // finds it set. That makes two calls.
  send.mockReturnValueOnce(false)
  edits.tell()
  edits.tell()
  edits.tell()
  expect(send).toHaveBeenCalledTimes(2)
  edits.socketChanged()
  expect(edits.settle([mac, pc])).toEqual(wanted)
  expect(send).toHaveBeenCalledTimes(3)
  expect(edits.settle(wanted)).toEqual(wanted)
  edits.socketChanged()
  edits.tell()
  expect(send).toHaveBeenCalledTimes(3)
  // From now on it is the relay's list again.
  expect(edits.settle([mac, pc])).toEqual([mac, pc])
})

test('a computer that passed for off without a network isn’t removed when it is on', () => {
  const send = vi.fn(() => true)
  const edits = new HostEdits(send, new ManualClock())
  edits.forget('mac')
  // The relay lists the computer as online, so settle drops the removal before its own tell could
  // send it.
  expect(edits.settle([{ ...mac, online: true }])).toHaveLength(1)
  expect(send).not.toHaveBeenCalled()
})

test('what the relay hasn’t done ten seconds after it was told is given up', async () => {
  const clock = new ManualClock()
  const edits = new HostEdits(() => true, clock)
  edits.rename('mac', 'Study', 'Mac')
  edits.tell()
  // The limit is inclusive: 10000 ms after telling, the edit is still open; at 10001 it is
  // dropped.
  await clock.advance(10_000)
  expect(edits.settle([mac])).toEqual([{ ...mac, name: 'Study' }])
  await clock.advance(1)
  expect(edits.settle([mac])).toEqual([mac])
})

/**
 * Leaves one edit with before = ['Mac', 'Den']. The relay still shows Mac, so without that first
 * entry the rename would pass for outdated.
 */
const rename = (edits: HostEdits) => {
  edits.rename('mac', 'Den', 'Mac')
  edits.rename('mac', 'Study', 'Den')
}
const attic = { ...mac, name: 'Attic' }

test.each([
  ['its last new name is given as soon as there is one', rename, mac, [{ ...mac, name: 'Study' }], 1],
  ['its new name gives way to one that came since', rename, attic, [attic], 0],
  ['it is removed as soon as there is one', (edits: HostEdits) => edits.forget('mac'), mac, [], 1],
])(
  'a computer was changed without a link, after which the app was killed: %s',
  (_, edit, listed, wanted, told) => {
    const store = memoryKeyValue()
    const send = vi.fn(() => true)
    const start = (owner = 'ann') => new HostEdits(send, new ManualClock(), () => [owner], store)
    edit(start())
    // Edits are stored under a key made from the owner, so ann's don't touch bob's list.
    expect(start('bob').settle([listed])).toEqual([listed])
    const edits = start()
    expect(edits.apply([mac])).not.toEqual([mac])
    expect(edits.settle([listed])).toEqual(wanted)
    expect(send).toHaveBeenCalledTimes(told)
    edits.settle(wanted)
    expect(store.keys()).toEqual([])
  },
)
