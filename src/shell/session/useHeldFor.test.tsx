/*
 * Renders the hook with a limit of 100 ms under fake timers and records what each render returned.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { useHeldFor } from './useHeldFor.ts'

const seen = vi.fn()

function Outage({ on }: { on: boolean }) {
  seen(useHeldFor(on, 100))
  return null
}

afterEach(() => {
  vi.useRealTimers()
})

test('after one long outage a short one still shows nothing', async () => {
  vi.useFakeTimers()
  const screen = await render(<Outage on />)
  await vi.advanceTimersByTimeAsync(100)
  await expect.poll(() => seen.mock.lastCall).toEqual([true])
  await screen.rerender(<Outage on={false} />)
  expect(seen).toHaveBeenLastCalledWith(false)
  seen.mockClear()
  await screen.rerender(<Outage on />)
  // One millisecond short of the limit. Had the first outage left the held state set, the second
  // would have reported true at its first render.
  await vi.advanceTimersByTimeAsync(99)
  await screen.rerender(<Outage on={false} />)
  expect(seen).not.toHaveBeenCalledWith(true)
})
