import { expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { computer } from '../scriptedRelay.ts'
import { HostEdits } from './HostEdits.ts'

const mac = computer('mac', { name: 'Mac', online: false })
const pc = computer('pc', { name: 'PC' })

test.each([
  ['a new name', (edits: HostEdits) => edits.rename('mac', 'Study'), [{ ...mac, name: 'Study' }, pc]],
  ['a computer that goes', (edits: HostEdits) => edits.forget('mac'), [pc]],
])('%s is told over each new socket until the relay’s own list shows it', (_, edit, wanted) => {
  const send = vi.fn(() => true)
  const clock = new ManualClock()
  const edits = new HostEdits(send, clock)
  edit(edits)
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
  expect(edits.settle([{ ...mac, online: true }])).toHaveLength(1)
  expect(send).not.toHaveBeenCalled()
})

test('what the relay hasn’t done ten seconds after it was told is given up', async () => {
  const clock = new ManualClock()
  const edits = new HostEdits(() => true, clock)
  edits.rename('mac', 'Study')
  edits.tell()
  await clock.advance(10_000)
  expect(edits.settle([mac])).toEqual([{ ...mac, name: 'Study' }])
  await clock.advance(1)
  expect(edits.settle([mac])).toEqual([mac])
})

test.each([
  ['is given as soon as there is one', mac, [{ ...mac, name: 'Study' }], 1],
  ['gives way to one that came since', { ...mac, name: 'Attic' }, [{ ...mac, name: 'Attic' }], 0],
])('a name without a link, after which the app was killed, %s', (_, listed, shown, told) => {
  const store = memoryKeyValue()
  const send = vi.fn(() => true)
  const start = (owner = 'ann') => new HostEdits(send, new ManualClock(), () => [owner], store)
  start().rename('mac', 'Study', 'Mac')
  expect(start('bob').settle([listed])).toEqual([listed])
  const edits = start()
  expect(edits.settle([listed])).toEqual(shown)
  expect(send).toHaveBeenCalledTimes(told)
  edits.settle(shown)
  expect(store.keys()).toEqual([])
})
