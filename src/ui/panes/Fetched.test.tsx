/*
 * Checks what stands in a screen's place when its code fails to load, and how it arrives later.
 * Each failing loader rejects once and then resolves, so the second attempt succeeds, whether a
 * button, the network's return or elapsed time causes it. The last test fetches before drawing.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { closeWith } from '../layers/Over.tsx'
import { onDemand } from '../onDemand.tsx'
import { Fetched, FetchedScreen } from './Fetched.tsx'

const Hello = ({ name }: { name: string }) => <p>Hello {name}</p>

test('a screen that does not arrive says so in its own place, and comes with another try', async () => {
  const load = vi.fn(async () => Hello).mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const screen = new FetchedScreen(load)
  const page = await render(
    <>
      <input aria-label="beside" />
      <Fetched screen={screen} name="Mia" waiting={<p>…</p>} />
    </>,
  )
  // The text typed here must survive the retry, which shows that the neighbouring field was not
  // mounted anew.
  await page.getByRole('textbox').fill('typed')
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByText('Hello Mia')).toBeVisible()
  await expect.element(page.getByRole('textbox')).toHaveValue('typed')
})

test.each([
  ['with the network', () => window.dispatchEvent(new Event('online'))],
  ['after a while', () => vi.advanceTimersByTimeAsync(15_000)],
])('it comes by itself %s', async (_, happen) => {
  // Only timeouts are faked, so the test can move the retry clock by hand while other browser
  // clocks run on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const load = vi.fn(async () => Hello).mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const screen = new FetchedScreen(load)
  const page = await render(<Fetched screen={screen} name="Mia" />)
  await vi.advanceTimersByTimeAsync(3000)
  await expect.element(page.getByRole('alert')).toBeVisible()
  await happen()
  // Real timeouts return before the last wait, which would otherwise depend on a clock that nobody
  // advances.
  vi.useRealTimers()
  await expect.element(page.getByText('Hello Mia')).toBeVisible()
})

test('what would lie over the page says in a sheet that it did not arrive, and comes with another try', async () => {
  const Menu = onDemand(
    vi
      .fn(async () => ({ onClose }: { onClose: () => void }) => (
        <button type="button" onClick={onClose}>
          menu
        </button>
      ))
      .mockRejectedValueOnce(new TypeError('Failed to fetch')),
  )
  // Closing is only recorded and `Menu` stays mounted, so the sheet is still there for the retry.
  // Passing `onClose` is also what makes `onDemand` choose a sheet.
  const close = closeWith(vi.fn())
  const page = await render(<Menu onClose={close} />)
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('button', { name: '关闭' }).click()
  expect(close).toHaveBeenCalledOnce()
  await sheet.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByRole('button', { name: 'menu' })).toBeVisible()
})

test('what was fetched ahead is there at once', async () => {
  const screen = new FetchedScreen(async () => Hello)
  // With the code there before the first draw, the text can be compared directly, without polling.
  await screen.prepare()
  const page = await render(<Fetched screen={screen} name="Mia" />)
  expect(page.container.textContent).toBe('Hello Mia')
})
