/*
 * Shows each night sight twice with the same draw function: once left mounted while the clock
 * jumps ahead, once mounted afresh at the later time. Both have to look alike, so whatever a
 * screen derived from the date must be renewed on waking.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { looks, take } from './testControls.ts'
import { nightSights } from './testNightSights.tsx'
import { here, line, show } from './testShow.tsx'

const evening = new Date(new Date().setHours(22, 45, 0, 0))
const morning = new Date(evening.getTime() + 9 * 3_600_000)
const newYear = new Date(evening.getFullYear() + 1, 0, 1, 8)

afterEach(() => vi.useRealTimers())

function putAway(hidden: boolean) {
  Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
  const visibilityState = hidden ? 'hidden' : 'visible'
  Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true })
  document.dispatchEvent(new Event('visibilitychange'))
}

test.each(Object.entries(nightSights))(
  '%s, left open overnight, shows in the morning what a fresh start does',
  async (_, { open, steps = [], isNewYear }) => {
    const look = async () => {
      await line.rests()
      return looks()
    }
    const arrive = async () => {
      const screen = await show(draw)
      await line.rests()
      await take(steps)
      return screen
    }
    // Timers stay real, since the waiting and polling below depend on them; only the date can be
    // set.
    vi.useFakeTimers({ toFake: ['Date'], now: evening, shouldAdvanceTime: true })
    const draw = await open(here)
    const night = await arrive()
    const before = await look()
    putAway(true)
    // The clock jumps while the page counts as hidden, so whoever listens for its return already
    // reads the new date.
    vi.setSystemTime(isNewYear ? newYear : morning)
    putAway(false)
    const woken = await look()
    // Without a change overnight, the comparison below would prove nothing.
    expect(woken).not.toEqual(before)
    await night.unmount()
    const day = await arrive()
    await line.rests()
    await expect.poll(looks).toEqual(woken)
    await day.unmount()
  },
)

test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))
