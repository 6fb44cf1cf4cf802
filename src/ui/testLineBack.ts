import { vi } from 'vitest'
import { systemClock } from '#platform/clock.ts'
import { lineBack } from '#shared/lineBack.ts'

const soonMs = 1500

/** The line is back, and whoever asks again soon after that does so now. */
export function bringLineBack() {
  const { after } = systemClock
  const waiting: (() => void)[] = []
  const clock = vi.spyOn(systemClock, 'after').mockImplementation((ms, action) => {
    if (ms !== soonMs) return after(ms, action)
    waiting.push(action)
    return () => {}
  })
  lineBack.tell()
  clock.mockRestore()
  for (const action of waiting) action()
}
