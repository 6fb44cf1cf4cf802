/*
 * Runs the whole attendance screen in a browser against a test office with canned replies. Each
 * test starts from the alert about a missed day, opens the sheet from there and watches what it
 * offers or which values it passes on to the form.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { testOffice } from '../../testOffice.ts'
import { AttendanceScreen } from './AttendanceScreen.tsx'

// The elements are looked up by their Chinese names.
setLocale('zh')

const kind = { key: 'kind', kind: 'select', options: ['上班卡', '下班卡'] }
const type = { id: 't1', name: '补卡', fields: [kind, { key: 'when', kind: 'datetime' }] }
const schedule = { mode: 'fixed', workday: true, workStart: '09:00', workEnd: '18:00' }
/**
 * An absent day names no side and is not pending, so both buttons of the sheet can be used.
 */
const alerts = [{ day: '2026-05-01', kind: 'absent', text: '缺卡' }]

/**
 * A number in place of the types makes that request fail with this HTTP status.
 */
async function open(types: object | number) {
  const office = testOffice(
    {},
    {
      'GET /app/oa/orgs/o1/types': types,
      'GET /app/oa/orgs/o1/attendance': {
        config: {},
        today: {},
        me: { day: '2026-05-04', schedule, alerts },
      },
    },
  )
  const refile = vi.fn()
  const nothing = () => {}
  const page = await render(
    <AttendanceScreen
      organisation={office.organisation}
      say={nothing}
      onBack={nothing}
      onView={nothing}
      onRefile={refile}
    />,
  )
  const makeUp = () => page.getByRole('region', { name: '异常待处理' }).getByRole('button').click()
  return { makeUp, office, page, refile }
}

test('a missed punch is made up for on its own day, at the hour when it was due', async () => {
  const { makeUp, page, refile } = await open({ types: [type] })
  // The hours come from today's schedule, but the date is that of the alert: 1 May, not 4 May.
  for (const [side, when] of [
    ['上班卡', '2026-05-01T09:00'],
    ['下班卡', '2026-05-01T18:00'],
  ]) {
    await makeUp()
    await page.getByRole('dialog').getByRole('button', { name: side! }).click()
    // Both rounds share one page and one mock, so the last call is polled until it carries this
    // round's values.
    await expect.poll(() => refile.mock.lastCall?.[1]).toEqual({ kind: side, when })
  }
})

test('no kind of approval is said to be missing before the kinds are known', async () => {
  const { makeUp, office, page } = await open(502)
  await makeUp()
  const sheet = page.getByRole('dialog')
  await expect.element(sheet.getByText('HTTP 502')).toBeVisible()
  // The sheet stays open while the reply changes, and the buttons must appear in it without
  // another tap.
  office.replies['GET /app/oa/orgs/o1/types'] = { types: [type] }
  office.restoreLink()
  await expect.element(sheet.getByRole('button', { name: '上班卡' })).toBeVisible()
})
