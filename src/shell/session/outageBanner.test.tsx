/*
 * Switches the banner between offline and connecting while its timers stand still, then moves them
 * on by two seconds and expects a single announcement.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { announce } from '#ui/announce.ts'
import { OutageBanner } from './OutageBanner.tsx'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

test('an outage that lasts is read out once, however often the phone tries to connect', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { rerender } = await render(<OutageBanner offline />)
  // Ends on connecting, so the banner shows that text while the later announcement still speaks of
  // being offline.
  for (const offline of [false, true, false]) await rerender(<OutageBanner offline={offline} />)
  const banner = page.getByRole('status')
  await expect.element(banner).toHaveTextContent('连接中…')
  // The banner isn't a live region, or its changing text would be read out besides `announce`.
  await expect.element(banner).toHaveAttribute('aria-live', 'off')
  expect(announce).not.toHaveBeenCalled()
  vi.advanceTimersByTime(2000)
  expect(vi.mocked(announce).mock.calls).toEqual([[expect.stringContaining('离线中')]])
})
