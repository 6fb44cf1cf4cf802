/*
 * Follows two announcements through the live region on fake timers: they are added after a delay,
 * stand side by side for a while and are removed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { announce } from './announce.ts'

afterEach(() => {
  vi.useRealTimers()
})

test('what is announced is in a live region for a while, where no dialog hides it, and then gone', () => {
  vi.useFakeTimers()
  // The region sits in a closed shadow tree, which its host doesn't give out. The spy still lets
  // it be made and keeps the root.
  const attach = vi.spyOn(Element.prototype, 'attachShadow')
  announce('改到七点')
  const region = (attach.mock.results[0]!.value as ShadowRoot).querySelector('[aria-live="polite"]')!
  // A region that comes along with its words is passed over.
  expect(region.textContent).toBe('')
  vi.advanceTimersByTime(200)
  expect([region.isConnected, region.textContent]).toEqual([true, '改到七点'])
  expect((attach.mock.contexts[0] as HTMLElement).dataset.aboveDialogs).toBe('')
  announce('带上票')
  // 400 ms have passed since the first announcement, which stays for 5000, so both are there.
  vi.advanceTimersByTime(200)
  expect(region.textContent).toBe('改到七点带上票')
  vi.advanceTimersByTime(10_000)
  expect(region.textContent).toBe('')
})
