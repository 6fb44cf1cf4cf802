import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { lineBack } from '#shared/lineBack.ts'
import { PaneShown } from '../layers/PaneShown.tsx'
import { Listed } from './Listed.tsx'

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
  await render(draw(state))
  await expect.element(page.getByText(text)).toBeVisible()
  const again = page.getByRole('button', { name: '重试' })
  expect(again.query() !== null).toBe(offersRetry)
  if (offersRetry) await again.click()
  expect(retry).toHaveBeenCalledTimes(offersRetry ? 1 : 0)
})

test('what failed is asked for again by itself, ever more seldom, until it is there or out of sight', async () => {
  vi.useFakeTimers()
  retry.mockClear()
  const { rerender } = await render(draw({ error: '连不上服务器' }))
  vi.advanceTimersByTime(15_000)
  expect(retry).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(29_000)
  expect(retry).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1000)
  expect(retry).toHaveBeenCalledTimes(2)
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
  vi.advanceTimersByTime(300_000)
  retry.mockClear()
  lineBack.tell()
  vi.advanceTimersByTime(1500)
  expect(retry).toHaveBeenCalledTimes(1)
  await rerender(drawn(false))
  lineBack.tell()
  vi.advanceTimersByTime(300_000)
  expect(retry).toHaveBeenCalledTimes(1)
  await rerender(drawn(true))
  vi.advanceTimersByTime(1500)
  expect(retry).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

test('an error that makes room for each try comes back ever more seldom, too', async () => {
  vi.useFakeTimers()
  retry.mockClear()
  const { rerender } = await render(draw({ error: '连不上服务器' }))
  vi.advanceTimersByTime(15_000)
  await rerender(draw({}))
  await rerender(draw({ error: '连不上服务器' }))
  vi.advanceTimersByTime(29_000)
  expect(retry).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1000)
  expect(retry).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
