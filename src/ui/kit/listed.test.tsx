/*
 * Tests what `Listed` shows for each state of a list and when it calls `onRetry` by itself.
 * Nothing is really loaded: `retry` only counts, and the tests play the outcome of a try by
 * rendering the next state. The mock is shared, so tests that count its calls clear it first.
 * Tests of timing run on a fake clock.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { lineBack } from '#shared/lineBack.ts'
import { PaneShown } from '../layers/PaneShown.tsx'
import { Listed } from './Listed.tsx'

// The tests look for Chinese texts, such as the name of the retry button.
setLocale('zh')

const list = { rows: [] as string[], isLoaded: false, isLoading: false, error: '' }
const retry = vi.fn()
const draw = (more: Partial<typeof list>) => (
  <Listed list={{ ...list, ...more }} scene="message" empty="还没有文件" waiting="等一下" onRetry={retry}>
    <p>报告.pdf</p>
  </Listed>
)

test.each([
  ['waiting', {}, '等一下', false],
  ['nothing there', { isLoaded: true }, '还没有文件', false],
  ['a failure', { error: '连不上服务器' }, '连不上服务器', true],
  ['rows', { rows: ['a'], isLoaded: true }, '报告.pdf', false],
  ['rows beside a failure', { rows: ['a'], error: '连不上服务器' }, '报告.pdf', true],
])('%s', async (_, state, text, offersRetry) => {
  retry.mockClear()
  // Out of sight it isn't asked for by itself, however long the tap takes.
  await render(<PaneShown value={false}>{draw(state)}</PaneShown>)
  await expect.element(page.getByText(text)).toBeVisible()
  const again = page.getByRole('button', { name: '重试' })
  expect(again.query() !== null).toBe(offersRetry)
  if (offersRetry) await again.click()
  expect(retry).toHaveBeenCalledTimes(offersRetry ? 1 : 0)
})

test.each([
  ['above the rows, which may be old', false],
  ['below them where only the next page is missing', true],
])('an error stands %s', async (_, isNextMissing) => {
  const failed = { ...list, rows: ['a'], error: '连不上服务器', isNextMissing }
  await render(
    <Listed list={failed} scene="message" empty="" onRetry={retry} saysOld>
      <p>报告.pdf</p>
    </Listed>,
  )
  const error = page.getByRole('alert')
  const row = page.getByText('报告.pdf').element()
  // A larger `top` is further down the page, so the error is below the row exactly when only the
  // next page is missing.
  expect(error.element().getBoundingClientRect().top > row.getBoundingClientRect().top).toBe(isNextMissing)
  expect(error.element().textContent.includes('正在显示上次加载的信息')).toBe(!isNextMissing)
})

test('what failed is asked for again by itself, ever more seldom, until it is there or out of sight', async () => {
  vi.useFakeTimers()
  retry.mockClear()
  const { rerender } = await render(draw({ error: '连不上服务器' }))
  // The first try comes within 15 s, the second 30 s after it: at 29 s there is still one call, a
  // second later there are two.
  vi.advanceTimersByTime(15_000)
  expect(retry).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(29_000)
  expect(retry).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1000)
  expect(retry).toHaveBeenCalledTimes(2)
  // The error stays, but out of sight no try is made in 30 s. Back in sight with the list loaded,
  // none is made either, so the count remains 2.
  await rerender(<PaneShown value={false}>{draw({ error: '连不上服务器' })}</PaneShown>)
  vi.advanceTimersByTime(30_000)
  await rerender(draw({ isLoaded: true }))
  vi.advanceTimersByTime(30_000)
  expect(retry).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

test('it is asked for soon after the line is back, or in sight again, however long that took', async () => {
  vi.useFakeTimers()
  const drawn = (isShown: boolean) => <PaneShown value={isShown}>{draw({ error: '连不上服务器' })}</PaneShown>
  const { rerender } = await render(drawn(true))
  // Three ways back: the line returns, the document reports a change of visibility, or the pane is
  // shown again after the line returned while it was hidden.
  const returns = [
    () => lineBack.tell(),
    () => document.dispatchEvent(new Event('visibilitychange')),
    async () => {
      await rerender(drawn(false))
      lineBack.tell()
      vi.advanceTimersByTime(300_000)
      await rerender(drawn(true))
    },
  ]
  for (const comeBack of returns) {
    // Tries that fall due in these five minutes are cleared from the count, so what follows is
    // owed to the return alone.
    vi.advanceTimersByTime(300_000)
    retry.mockClear()
    await comeBack()
    // The return doesn't ask at once. The one call has to come within the next 1.5 s.
    expect(retry).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1500)
    expect(retry).toHaveBeenCalledTimes(1)
  }
  vi.useRealTimers()
})

test.each([
  ['after a try that took the error’s place, twice as long', 20_000, false, 30_000],
  ['after a try during which the line came back, a moment', 20_000, true, 1500],
  ['after all was well for a while, as long as the first time', 60_000, false, 15_000],
])('an error waits for its next try: %s', async (_, goneMs, isLineBack, waitMs) => {
  vi.useFakeTimers()
  retry.mockClear()
  const { rerender } = await render(draw({ error: '连不上服务器' }))
  vi.advanceTimersByTime(15_000)
  // Without the error the list looks as it does during a try. The component stays mounted, so it
  // can remember how long it waited before.
  await rerender(draw({}))
  if (isLineBack) lineBack.tell()
  vi.advanceTimersByTime(goneMs)
  await rerender(draw({ error: '连不上服务器' }))
  // Stopping 1 ms short and then adding it pins the wait exactly. After 20 s without the error the
  // wait is 30 s; after 60 s it is back to 15 s.
  vi.advanceTimersByTime(waitMs - 1)
  expect(retry).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  expect(retry).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
