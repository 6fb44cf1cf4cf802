import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { Fetched, FetchedScreen } from './Fetched.tsx'

const Hello = ({ name }: { name: string }) => <p>Hello {name}</p>

test('a screen that does not arrive says so in its own place, and comes with another try', async () => {
  const load = vi.fn(async () => Hello).mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const reload = vi.fn()
  const screen = new FetchedScreen(load, reload)
  const page = await render(
    <>
      <input aria-label="beside" />
      <Fetched screen={screen} name="Mia" waiting={<p>…</p>} />
    </>,
  )
  await page.getByRole('textbox').fill('typed')
  await page.getByRole('button', { name: '重试' }).click()
  await expect.element(page.getByText('Hello Mia')).toBeVisible()
  await expect.element(page.getByRole('textbox')).toHaveValue('typed')
  expect(reload).not.toHaveBeenCalled()
})

test('it comes by itself with the network', async () => {
  const load = vi.fn(async () => Hello).mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const screen = new FetchedScreen(load)
  const page = await render(<Fetched screen={screen} name="Mia" />)
  await expect.element(page.getByRole('alert')).toBeVisible()
  window.dispatchEvent(new Event('online'))
  await expect.element(page.getByText('Hello Mia')).toBeVisible()
})

test('a browser that never asks for it again gets a new page', async () => {
  const reload = vi.fn()
  const screen = new FetchedScreen<object>(() => Promise.reject(new TypeError('Failed to fetch')), reload)
  const page = await render(<Fetched screen={screen} />)
  await page.getByRole('button', { name: '重试' }).click()
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce())
})

test('what was fetched ahead is there at once', async () => {
  const screen = new FetchedScreen(async () => Hello)
  await screen.prepare()
  const page = await render(<Fetched screen={screen} name="Mia" />)
  expect(page.container.textContent).toBe('Hello Mia')
})
