import { onTestFinished, vi } from 'vitest'
import { systemClock } from '#platform/clock.ts'
import { lineBack } from '#shared/lineBack.ts'

const soonMs = 1500
const { after } = systemClock

/** The line is back, and whoever asks again soon after that does so at once, until the test ends. */
export function bringLineBack() {
  const clock = vi.spyOn(systemClock, 'after')
  clock.mockImplementation((ms, action) => after(ms === soonMs ? 0 : ms, action))
  onTestFinished(() => clock.mockRestore())
  lineBack.tell()
}
