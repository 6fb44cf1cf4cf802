/*
 * Tests how toasts come, lie and go, by looking for elements with the role `status` in the
 * document. Time is faked, so a test moves the clock itself; the one about a busy page needs real
 * time. Toasts outlive the call that shows them, so each test leaves the document empty for the
 * next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setLocale } from '#i18n/locale.ts'
import { copyAndToast, showToast } from './toast.ts'

const shown = () => [...document.querySelectorAll('[role="status"]')]
const texts = () => shown().map((toast) => toast.textContent)

beforeEach(() => {
  setLocale('zh')
  vi.useFakeTimers()
})

afterEach(() => {
  // Lets toasts that are left over run out, which has to happen before the real timers return. A
  // test that has already gone back to them has no fake ones to run.
  if (vi.isFakeTimers()) vi.runAllTimers()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('toasts lie on top of each other and go one by one', () => {
  showToast('一')
  vi.advanceTimersByTime(1000)
  showToast('二')
  expect(texts()).toEqual(['一', '二'])
  const [first, second] = shown().map((toast) => toast.getBoundingClientRect())
  expect(second?.bottom).toBe(first?.bottom)
  expect(innerHeight - first!.bottom).toBe(90)
  // At 2300 ms the first has had its 2200 ms and a frame; the second, shown at 1000, is due
  // shortly after 3200 and gone at 3300.
  vi.advanceTimersByTime(1300)
  expect(texts()).toEqual(['二'])
  vi.advanceTimersByTime(1000)
  expect(texts()).toEqual([])
})

test('a page that is busy when one comes shows it all the same', async () => {
  vi.useRealTimers()
  showToast('一', 100)
  const start = performance.now()
  // Blocks for longer than the 100 ms of the toast: a timer started at once would be overdue and
  // remove it unseen.
  while (performance.now() - start < 150);
  await new Promise((resolve) => setTimeout(resolve, 1))
  expect(texts()).toEqual(['一'])
  await expect.poll(texts).toEqual([])
})

test('what is told to a phone that is put away is there at the return', () => {
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden')
  showToast('一')
  // Takes the toast back while it still waits, so it never appears.
  showToast('二')()
  vi.advanceTimersByTime(60_000)
  visibility.mockReturnValue('visible')
  document.dispatchEvent(new Event('visibilitychange'))
  expect(texts()).toEqual(['一'])
  vi.advanceTimersByTime(2300)
  expect(texts()).toEqual([])
})

test('a chat’s dock stays in sight below them', () => {
  const dock = document.createElement('div')
  dock.className = 'agent-chat-dock'
  dock.style.height = '230px'
  document.body.append(dock)
  showToast('一')
  expect(innerHeight - shown()[0]!.getBoundingClientRect().bottom).toBe(230)
  dock.remove()
})

test('a long text stays on one line within the screen', () => {
  showToast('很长的提示'.repeat(30))
  const { width, height } = shown()[0]!.getBoundingClientRect()
  expect(height).toBe(40)
  expect(width).toBeLessThanOrEqual(innerWidth * 0.86)
})

test('copying is confirmed only when it worked', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await copyAndToast('text')
  expect(write).toHaveBeenCalledWith('text')
  expect(texts()).toEqual(['已复制'])
  // Clears the first toast, so that an empty list below can only mean silence.
  vi.runAllTimers()
  write.mockRejectedValue(new DOMException('', 'NotAllowedError'))
  await copyAndToast('text')
  expect(texts()).toEqual([])
})
