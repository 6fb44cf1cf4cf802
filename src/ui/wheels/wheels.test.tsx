/*
 * Drives the picker sheets in a real browser, because a wheel reads its row from the scroll offset
 * and the layout. Most tests open a sheet, turn its columns by scrolling, tapping or keys, and
 * compare the row in the band with what confirming hands over. The band is read by asking the page
 * what lies at a point, so a column whose mark and position differ is noticed. Scrolling takes
 * time to settle, which is why many expectations are polled.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack, useBackHandler } from '../layers/back.ts'
import { closeWith } from '../layers/Over.tsx'
import { DatePickerSheet } from './DatePickerSheet.tsx'
import { DueTimeSheet } from './DueTimeSheet.tsx'
import { dateTimeValue, formatDayKey } from './dates.ts'
import { MonthPickerSheet } from './MonthPickerSheet.tsx'
import { TimePickerSheet } from './TimePickerSheet.tsx'

// The queries below find columns and buttons by their Chinese names.
setLocale('zh')

const column = (name: string) => page.getByRole('listbox', { name })
const confirm = page.getByRole('button', { name: '确定' })

/** The row that lies in the band, whatever is marked as chosen. */
const resting = (name: string) => {
  const { left, top } = column(name).element().getBoundingClientRect()
  // Room for two rows of 38 pixels lies above the first one, so the band runs from 76 to 114 and
  // 95 is its middle.
  return document.elementFromPoint(left + 10, top + 95)?.textContent
}

/**
 * Until the sheet opens, the picker button is the only button there is, so it needs no name to be
 * found. The hour column must be in sight before a test can scroll it or read its band.
 */
async function openTime(value: string) {
  const onChange = vi.fn()
  await render(<TimePickerSheet value={value} onChange={onChange} />)
  await page.getByRole('button').click()
  await expect.element(column('选择小时')).toBeVisible()
  return onChange
}

test('a column that was flicked picks the nearest row, and the band shows what is confirmed', async () => {
  const onChange = await openTime('09:30')
  expect([resting('选择小时'), resting('选择分钟')]).toEqual(['09', '30'])
  // An offset of 662 is 17.4 rows, which rounds to 17.
  column('选择小时').element().scrollTop = 17 * 38 + 16
  await expect.element(page.getByRole('option', { name: '17', selected: true })).toBeInTheDocument()
  // Far past the end: the browser stops at the last offset, and the row is held to 59 as well.
  column('选择分钟').element().scrollTop = 100_000
  await expect.element(page.getByRole('option', { name: '59', selected: true })).toBeInTheDocument()
  await confirm.click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('17:59')
})

test('what is confirmed while a column still turns is what stood in the band', async () => {
  const onChange = await openTime('09:30')
  column('选择小时').element().scrollTop = 17 * 38
  const button = confirm.element() as HTMLElement
  // The column listens for this on the document and picks the row in its band at once, without
  // waiting for the 90 ms of rest after scrolling.
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  // Gives React a turn to render the picked hour. The confirm handler closes over the hour of its
  // render, so an earlier click would still hand over 9.
  await Promise.resolve()
  button.click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('17:30')
})

test('a press elsewhere picks nothing in a column that is out of sight', async () => {
  const onChange = await openTime('09:30')
  const hours = column('选择小时').element() as HTMLElement
  // A column without a box reports a scroll offset of 0, which reads as row 0. Only the check of
  // its height keeps the press on confirm from turning 09 into 00.
  hours.style.display = 'none'
  await confirm.click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('09:30')
})

test('a tapped row and the keys move the column too', async () => {
  const onChange = await openTime('')
  await column('选择小时').getByRole('option', { name: '02' }).click()
  await expect.poll(() => resting('选择小时')).toBe('02')
  column('选择分钟').element().focus()
  // From 0 the keys lead to 1, 2, 1 and, five further, 6.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}{PageDown}')
  expect(resting('选择分钟')).toBe('06')
  // The id must belong to a row that is drawn, or assistive technology is pointed at nothing.
  const told = column('选择分钟').element().getAttribute('aria-activedescendant')!
  expect(document.getElementById(told)?.textContent).toBe('06')
  await confirm.click()
  expect(onChange).toHaveBeenCalledWith('02:06')
})

test('whoever has a column read out finds the rows in sight, and reading them picks none', async () => {
  const onChange = await openTime('09:30')
  const hours = column('选择小时').getByRole('option')
  // Rows more than two away from the chosen one are hidden from assistive technology, and the
  // query by role leaves them out too.
  expect(hours.elements().map(({ textContent }) => textContent)).toEqual(['07', '08', '09', '10', '11'])
  // A reader of the screen brings each element into sight.
  for (const hour of hours.elements()) hour.scrollIntoView({ block: 'nearest' })
  await confirm.click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('09:30')
})

test('what was not confirmed is forgotten', async () => {
  const onChange = await openTime('09:30')
  await column('选择小时').getByRole('option', { name: '10' }).click()
  // Back closes the sheet without confirming. The tapped 10 lived only in the sheet's state, so
  // the next opening starts from the value again.
  dispatchBack()
  await expect.element(confirm).not.toBeInTheDocument()
  await page.getByRole('button').click()
  await expect.poll(() => resting('选择小时')).toBe('09')
  expect(onChange).not.toHaveBeenCalled()
})

test('a date wheel goes far in both directions', async () => {
  await render(<Due value="2020-02-03T08:15" />)
  const days = column('选择日期')
  await expect.poll(() => resting('选择日期')).toBe('2020-02-03')
  days.element().focus()
  await userEvent.keyboard('{End}')
  await expect.poll(() => resting('选择日期')).toMatch(/月.+日/)
  // The day of the value is older than the other rows and so comes first, where Home leads.
  await userEvent.keyboard('{Home}')
  await expect.poll(() => resting('选择日期')).toBe('2020-02-03')
})

test('a far year has a row of its own, and a month can be cleared', async () => {
  const onChange = vi.fn()
  await render(<MonthPickerSheet value="2001-03" onChange={onChange} />)
  await page.getByRole('button').click()
  await expect.poll(() => [resting('选择年份'), resting('选择月份')]).toEqual(['2001年', '3月'])
  await confirm.click()
  expect(onChange).toHaveBeenLastCalledWith('2001-03')
  await page.getByRole('button').click()
  await page.getByRole('button', { name: '不限' }).click()
  expect(onChange).toHaveBeenLastCalledWith('')
})

test.each([-1, 1])(
  'the month of a year %i away can be chosen: salaries of December are paid in January',
  async (by) => {
    const onChange = vi.fn()
    await render(<MonthPickerSheet required value="" onChange={onChange} />)
    await page.getByRole('button').click()
    const year = new Date().getFullYear() + by
    await page.getByText(`${year}年`, { exact: true }).click()
    await expect.poll(() => resting('选择年份')).toBe(`${year}年`)
    await confirm.click()
    // The month is left as the sheet opened it and depends on the day of the run, so only the year
    // is compared.
    expect(onChange.mock.lastCall?.[0]).toMatch(new RegExp(`^${year}-`))
  },
)

test.each([
  ['a date field drops the time of its value', { value: '2026-06-13T17:30' }, '2026-06-13'],
  ['an empty field starts today at nine', { value: '', withTime: true }, `${formatDayKey(new Date())}T09:00`],
  ['a day years ago is kept', { value: '2011-02-03T04:05', withTime: true }, '2011-02-03T04:05'],
])('%s', async (_, field, confirmed) => {
  // No wheel is turned, so confirming returns what the sheet opened with. Without withTime just
  // the date is written, even if the value had a time.
  const onChange = vi.fn()
  await render(<DatePickerSheet {...field} onChange={onChange} />)
  await page.getByRole('button').click()
  await confirm.click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith(confirmed)
})

test('a date that needn’t be there can be taken out', async () => {
  const onChange = vi.fn()
  await render(<DatePickerSheet clearable value="2026-06-13" onChange={onChange} />)
  await page.getByRole('button').click()
  await page.getByRole('button', { name: '清除' }).click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('')
})

function Due({
  value,
  onPick,
  onBack,
}: {
  value: string
  onPick?: (value: string) => void
  onBack?: () => void
}) {
  // Plays the screen around the sheet. The last test expects Back to reach this handler while the
  // sheet is shown, and its true to come out of dispatchBack.
  useBackHandler(() => {
    onBack?.()
    return true
  })
  return <DueTimeSheet value={value} onPick={onPick ?? (() => {})} onClose={closeWith(() => {})} />
}

test('a past due time is shown as it is, not as today', async () => {
  const onPick = vi.fn()
  await render(<Due value="2020-02-03T08:15" onPick={onPick} />)
  await expect.poll(() => resting('选择日期')).toBe('2020-02-03')
  await confirm.click()
  expect(onPick).toHaveBeenCalledWith('2020-02-03T08:15')
})

test('a quick choice turns all three wheels', async () => {
  const onPick = vi.fn()
  await render(<Due value="2020-02-03T08:15" onPick={onPick} />)
  await page.getByRole('button', { name: '明天 9:00' }).click()
  // The three columns have different ways to go, so this waits until all of them show the choice;
  // confirming earlier could catch one still turning.
  await expect.poll(() => ['选择日期', '选择小时', '选择分钟'].map(resting)).toEqual(['明天', '09', '00'])
  await confirm.click()
  const tomorrow = formatDayKey(new Date(Date.now() + 86_400_000))
  expect(onPick).toHaveBeenCalledWith(dateTimeValue(tomorrow, 9, 0, true))
})

test('the due sheet leaves Back to the screen that opened it', async () => {
  const onBack = vi.fn()
  await render(<Due value="" onBack={onBack} />)
  expect(dispatchBack()).toBe(true)
  expect(onBack).toHaveBeenCalledOnce()
})
