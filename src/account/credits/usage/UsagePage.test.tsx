/*
 * Renders the usage page, the wallet balance and the useUsageFigures hook in a browser and checks
 * mostly by role and name what a user finds there. The page is fed fixed reports, the balance is
 * measured by its computed font size, and the hook is taken through a change of day with a faked
 * date. The language is set to Chinese first, because the names looked up are Chinese.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { UsageReport } from '#shared/models/usage.ts'
import { WalletBalanceNumber } from '../WalletBalanceNumber.tsx'
import { UsagePage } from './UsagePage.tsx'
import { useUsageFigures } from './useUsageFigures.ts'

setLocale('zh')
// Put back after each test, so that a failure halfway through the one that fakes the date can't
// spill over.
afterEach(() => void vi.useRealTimers())

const totals = { credits: 7.5, tokens: 900 }
/**
 * Input and output make up 800 of the 900 tokens, so the model's split gets a line for the
 * remaining 100.
 */
const day = (name: string, credits: number) => ({
  day: name,
  credits,
  tokens: 900,
  models: [
    { model: '大模型', credits, tokens: 900, inputTokens: 300, outputTokens: 500 },
    { model: 'web_search', credits: 0, tokens: 0 },
  ],
})
/**
 * The week begins on 8 June and today is the 10th, but the 9th has no record, which leaves a gap
 * for the chart to fill with 0.
 */
const stats: UsageReport = {
  today: totals,
  week: totals,
  month: totals,
  history: {
    from: '2026-01-01',
    today: '2026-06-10',
    weekStart: '2026-06-08',
    days: [day('2026-06-10', 2.5), day('2026-06-08', 5)],
  },
}

test('a week tells its days to those who don’t see the chart, and each day opens to its models', async () => {
  const onRefresh = vi.fn()
  const view = { stats, onRefresh, onBack() {} }
  const { rerender } = await render(<UsagePage {...view} status="ready" />)
  await page.getByRole('radio', { name: '本周' }).click()
  const chart = page.getByRole('img')
  // The pattern can end at 2.5 because the days after today have no figure and so aren't in the
  // label.
  await expect.element(chart).toHaveAccessibleName(/2026年6月8日 5, 2026年6月9日 0, 2026年6月10日 2.5$/)

  const days = page.getByRole('button', { name: /2026年6月/ })
  // The cards follow the order of the history, newest first, and only the first begins open.
  await expect.element(days.first()).toHaveAttribute('aria-expanded', 'true')
  await days.nth(1).click()
  // Two cards are open now and each has a row for this model; last() takes the one in the second
  // card.
  await page
    .getByRole('button', { name: /大模型/ })
    .last()
    .click()
  await expect.element(page.getByText('未分项 tokens')).toBeVisible()
  await expect.element(page.getByText('网页搜索').first()).toBeVisible()

  // A failed refresh keeps the figures and adds a notice, whose button asks for another reading.
  await rerender(<UsagePage {...view} status="error" />)
  await page.getByRole('alert').getByRole('button').click()
  expect(onRefresh).toHaveBeenCalledOnce()
})

test('a day is chosen within the month that was chosen before, and another month begins without one', async () => {
  const history = {
    ...stats.history!,
    days: [...stats.history!.days, day('2026-05-04', 3), day('2026-05-02', 1)],
  }
  await render(
    <UsagePage stats={{ ...stats, history }} status="ready" onRefresh={() => {}} onBack={() => {}} />,
  )
  const choose = async (what: string, option: string) => {
    await page.getByRole('button', { name: what }).click()
    await page.getByRole('dialog').getByRole('button', { name: option, exact: true }).click()
  }
  await choose('选择月份', '2026年5月')
  await choose('选择日期', '2026年5月4日')
  const months = page.getByRole('button', { name: '选择月份' })
  // Choosing a day adds to the choice and leaves the month alone, whereas choosing a month
  // replaces the choice along with its day.
  await expect.element(months).toHaveTextContent('2026年5月')
  await choose('选择月份', '2026年6月')
  await expect.element(page.getByRole('button', { name: '选择日期' })).toHaveTextContent('选择日期')
})

test('a balance that is too wide gets smaller digits, but readable ones', async () => {
  // The browser gives the computed size in pixels, so parsing "28px" yields 28.
  const digits = () => {
    const figure = document.querySelector('[data-testid="card"] span > span')!
    return Number.parseFloat(getComputedStyle(figure).fontSize)
  }
  const card = (width: number) => (
    <div data-testid="card" style={{ width }}>
      <WalletBalanceNumber balance={1_234_567_890} scope="mine" />
    </div>
  )
  const { rerender } = await render(card(360))
  expect(digits()).toBe(28)
  await rerender(card(170))
  await expect.poll(digits).toBeLessThan(28)
  // Far too narrow for ten digits, yet they must stop shrinking at 14.
  await rerender(card(60))
  await expect.poll(digits).toBe(14)
})

/**
 * An output element has the role status, by which the test finds the figure.
 */
function SpentToday({ ctl }: { ctl: unknown }) {
  const { overview, isOfToday } = useUsageFigures(ctl as MultiNodeController)
  return <output>{isOfToday ? overview?.today.credits : '–'}</output>
}

test('whoever wakes the phone in the morning doesn’t read what yesterday cost as today’s', async () => {
  // Fakes the date and intervals but leaves setTimeout real, so that whatever waits by it isn't
  // held up. Months count from 0, so 5 is June.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date(2026, 5, 10, 13) })
  const fetchUsage = vi.fn().mockResolvedValue(stats)
  const httpAuth = () => ({ base: 'https://relay.example.org', token: 't' })
  await render(
    <SpentToday ctl={{ changes: new Changes(), account: '', username: 'mia', httpAuth, fetchUsage }} />,
  )
  const spent = page.getByRole('status')
  await expect.element(spent).toHaveTextContent('7.5')

  // Replaced by the promise's resolver, which keeps the morning's request open until the dash has
  // been seen.
  let answer = (_: UsageReport) => {}
  const morning = new Promise<UsageReport>((resolve) => {
    answer = resolve
  })
  fetchUsage.mockReturnValue(morning)
  vi.setSystemTime(new Date(2026, 5, 11, 8))
  window.dispatchEvent(new Event('focus'))
  await expect.element(spent).toHaveTextContent('–')
  answer({ ...stats, today: { credits: 0.5, tokens: 9 } })
  await expect.element(spent).toHaveTextContent('0.5')

  fetchUsage.mockResolvedValue({ ...stats, today: { credits: 3, tokens: 9 } })
  window.dispatchEvent(new Event('focus'))
  await expect.element(spent).toHaveTextContent('3')

  const asked = fetchUsage.mock.calls.length
  // Half a minute before midnight. The step of 60 seconds crosses into the next day, and with no
  // focus event the faked interval alone has to bring about another reading.
  vi.setSystemTime(new Date(2026, 5, 11, 23, 59, 30))
  vi.advanceTimersByTime(60_000)
  await expect.poll(() => fetchUsage.mock.calls.length).toBeGreaterThan(asked)
})
