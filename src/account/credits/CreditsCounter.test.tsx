/*
 * Publishes grants to a rendered counter and checks the announcement, the moving figure and the
 * clean-up.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { CreditsCounter } from './CreditsCounter.tsx'
import { creditListeners, publishCredits } from './creditGrants.ts'

const props = { scope: 'mine', unit: 'credits' }

afterEach(() => {
  vi.useRealTimers()
})

test('a grant is announced, and the balance counts up once it is known', async () => {
  vi.useFakeTimers()
  const screen = await render(<CreditsCounter {...props} balance={1000} />)
  // Keeps the promise's resolver, so the test decides when the new balance is known.
  let refreshed = (_balance: number) => {}
  publishCredits('mine', 'g1', 500, () => new Promise((resolve) => (refreshed = resolve)))
  // A grant for another scope must not replace the +500.
  publishCredits('other', 'g2', 7, async () => 7)
  await expect.element(screen.getByRole('status')).toHaveTextContent('+500')

  await screen.rerender(<CreditsCounter {...props} balance={1500} />)
  const moving = () => screen.container.querySelector('[aria-hidden]')?.textContent
  // The page already has 1500, but the old figure stands until `refreshed` resolves.
  expect(moving()).toBe('1,000')
  refreshed(1500)
  // 300 of 650 ms gives a share of 1 - (1 - 0.46)³, about 0.84, so roughly 1,422 is shown.
  await vi.advanceTimersByTimeAsync(300)
  await expect.poll(moving).toMatch(/^1,[1-4]\d\d$/)
  await vi.advanceTimersByTimeAsync(400)
  await expect.poll(moving).toBeUndefined()
  await expect.element(screen.getByText('1,500')).toBeVisible()
})

test('a balance that did not rise is shown as it is', async () => {
  const screen = await render(<CreditsCounter {...props} balance={1000} />)
  publishCredits('mine', 'g1', 500, async () => 1000)
  await expect.element(screen.getByRole('status')).toHaveTextContent('+500')
  await expect.poll(() => screen.container.querySelector('[aria-hidden]')).toBeNull()
  await screen.unmount()
  // Unmounting must take the counter out of the shared listener set.
  expect(creditListeners.size).toBe(0)
})
