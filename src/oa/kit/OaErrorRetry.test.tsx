/*
 * Checks with fake timers that a shown error calls retry once within fifteen seconds, and not at
 * all when byHand is set.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { OaErrorRetry } from './OaErrorRetry.tsx'

test.each([
  ['what couldn’t be read is', false, 1],
  ['what changes something is not', true, 0],
])('%s asked for again by itself', async (_, byHand, times) => {
  // Comes before render, so that timers started there are fake.
  vi.useFakeTimers()
  const retry = vi.fn()
  await render(<OaErrorRetry error="连不上服务器" loading={false} byHand={byHand} retry={retry} />)
  vi.advanceTimersByTime(15_000)
  expect(retry).toHaveBeenCalledTimes(times)
  vi.useRealTimers()
})
