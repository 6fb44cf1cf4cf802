import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { announce } from '#ui/announce.ts'
import { OutageBanner } from './OutageBanner.tsx'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))

test('an outage is read out once, however often the phone tries to connect', async () => {
  const { rerender } = await render(<OutageBanner offline />)
  for (const offline of [false, true, false]) await rerender(<OutageBanner offline={offline} />)
  const banner = page.getByRole('status')
  await expect.element(banner).toHaveTextContent('连接中…')
  await expect.element(banner).toHaveAttribute('aria-live', 'off')
  expect(vi.mocked(announce).mock.calls).toEqual([[expect.stringContaining('离线中')]])
})
