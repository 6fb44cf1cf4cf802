/*
 * Checks when `Outcomes` shows a note, holds it back or hands it to the callback given at
 * construction. A manual clock moves time on, so that the 2500 ms of a note pass without waiting.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { heldReply } from '#relay/testRelay.ts'
import { Outcomes } from './Outcomes.ts'

test('what was saved is told for a moment, what failed too, and what the user called off not at all', async () => {
  const clock = new ManualClock()
  const outcomes = new Outcomes(clock, () => {})
  const notes: string[] = []
  outcomes.subscribe(() => notes.push(outcomes.snapshot().note))
  const run = (work: () => Promise<string | undefined>) => outcomes.run('saving', work, '保存失败：')

  const saving = run(async () => '已保存到相册')
  // `run` sets `saving` before its first await, so this call finds it set and returns without
  // doing its work.
  await run(async () => 'a second tap')
  await saving
  await clock.advance(2500)
  await run(async () => {
    throw new Error('no room')
  })
  await clock.advance(2500)
  await run(async () => {
    throw new DOMException('dismissed', 'AbortError')
  })
  // Subscribers also hear `saving` change, which repeats the same note; only changes of the note
  // count here. The first '' stays because `notes[-1]` is undefined.
  expect(notes.filter((note, at) => note !== notes[at - 1])).toEqual([
    '',
    '已保存到相册',
    '',
    '保存失败：no room',
    '',
  ])
  expect(outcomes.snapshot().saving).toBe(false)
})

test('what ends while the phone is put away is told to whoever returns', async () => {
  const page = Object.assign(new EventTarget(), { visibilityState: 'hidden' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', page)
  const clock = new ManualClock()
  const outcomes = new Outcomes(clock, () => {})
  // Without a subscriber the note would go to the callback instead of the snapshot.
  outcomes.subscribe(() => {})
  await outcomes.run('saving', () => Promise.reject(new Error('no room')), '保存失败：')
  // Far more than 2500 ms, yet the note stays: its time starts only once the page is visible.
  await clock.advance(60_000)
  expect(outcomes.snapshot().note).toBe('保存失败：no room')
  page.visibilityState = 'visible'
  page.dispatchEvent(new Event('visibilitychange'))
  await clock.advance(60_000)
  expect(outcomes.snapshot().note).toBe('')
})

test('what fails after the viewer has closed is told elsewhere', async () => {
  const say = vi.fn()
  const outcomes = new Outcomes(new ManualClock(), say)
  const close = outcomes.subscribe(() => {})
  const { give, reply } = heldReply<void>()
  // Not awaited yet: the work has to be still waiting for the reply when `close` unsubscribes, and
  // fails only after `give`.
  const saving = outcomes.run(
    'saving',
    async () => {
      await reply
      throw new Error('no room')
    },
    '保存失败：',
  )
  close()
  give()
  await saving
  expect(say).toHaveBeenCalledExactlyOnceWith('保存失败：no room')
})
