/*
 * Clocks in and out in the app against a sandbox relay, asks for a forgotten punch, follows a
 * notice to its day and sends a field punch from a customer's. Each test first orders an
 * organisation from the sandbox and hands the returned org id on to the orders that follow. After
 * that it works through the page, reaching the clock by openClock. Two tests call loseAnswer right
 * before the punch whose answer is to vanish, because a route only catches requests made after it
 * is set.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, tapUntil, test } from './fixture.ts'

/** The relay carries out the next punch, and nobody hears of it. A browser sends again what a closed connection lost. */
const loseAnswer = (page: Page) =>
  page.route(
    '**/attendance/punch',
    async (route) => {
      // The fetch really reaches the relay, so the punch is on record before the page sees a
      // network failure. With an abort alone nothing would have been punched, and a repeated
      // request could not show whether it counts twice.
      await route.fetch()
      // The limit of one time lets the next request through, so whatever is sent again gets its
      // real answer.
      await route.abort()
    },
    { times: 1 },
  )

async function openClock(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: /^组织 / }).click()
  await page.getByRole('button', { name: '考勤打卡' }).click()
}

/**
 * All seven weekdays are workdays, so there is a shift on whichever day the tests run.
 */
const everyDay = { action: 'shift', workdays: [0, 1, 2, 3, 4, 5, 6] }

test('somebody whose answer gets lost has clocked in, and not out', async ({
  account,
  sandbox,
  signedIn: page,
}) => {
  const about = { account: account.username }
  const { org } = sandbox.control({ action: 'organisation', ...about }) as { org: string }
  sandbox.control({ ...everyDay, ...about, org })
  await openClock(page)
  await loseAnswer(page)
  // The second click of the pair must not turn into a clock-out. The button for clocking out and
  // the dash in the record, both checked below, show that it did not.
  await page.getByRole('button', { name: '上班打卡' }).dblclick()
  await expect(page.getByText(/^上班打卡成功/)).toBeVisible()
  await expect(page.getByRole('button', { name: '下班打卡' })).toBeVisible()
  const records = page.getByRole('region', { name: '今日记录' })
  // The region's text is matched without gaps, as in 上班迟到10:42下班18:00—. On time and late both
  // pass, since the hour of the run is not fixed, and the dash says that no clock-out has been
  // recorded.
  await expect(records).toHaveText(/上班(正常|迟到)\d\d:\d\d下班18:00—/)
  const question = page.getByRole('alertdialog')
  const clock = page.getByRole('group', { name: '考勤打卡' })
  // The clock and the question each have a button of this name, so both are looked up within their
  // own container.
  await tapUntil(clock.getByRole('button', { name: '下班打卡' }), question)
  await question.getByRole('button', { name: '下班打卡' }).click()
  await expect(page.getByText(/^下班打卡成功/)).toBeVisible()

  await page.getByRole('button', { name: '申请补卡' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '下班卡' }).click()
  await expect(page.getByRole('group', { name: '应打卡时间' })).toContainText('18:00')
  await page.getByRole('textbox', { name: '原因' }).fill('忘了')
  await page.getByRole('button', { name: '提交' }).click()
  await expect(page.getByText('审批已发起')).toBeVisible()
  // There may be others to make up for.
  await expect(page.getByRole('button', { name: '申请补卡' })).toBeVisible()
})

test('a notice leads to the day that it is about, and an older relay shows a month as it is', async ({
  account,
  sandbox,
  signedIn: page,
}) => {
  const about = { account: account.username }
  const { org } = sandbox.control({ action: 'organisation', ...about }) as { org: string }
  sandbox.control({ ...everyDay, ...about, org })
  sandbox.control({ action: 'years', org })
  sandbox.control({ action: 'attendanceNotice', ...about, org, kind: 'missed', daysAgo: 1 })
  await page.getByRole('button', { name: /^有一次打卡缺失/ }).click()
  // The day is read from the page rather than computed. The text starts with four digits, a
  // hyphen, two digits, a hyphen and two digits, which makes the ten characters that slice keeps
  // for the button's name.
  const day = await page
    .getByRole('listitem')
    .getByText(/^\d{4}-\d\d-\d\d · /)
    .textContent()
  await expect(page.getByRole('button', { name: day!.slice(0, 10) })).toBeVisible()
  await page.getByRole('button', { name: '返回', exact: true }).click()

  // The relay plays the older one only from here on; the notice above was followed with the
  // current one.
  sandbox.control({ action: 'outdate', org, on: true })
  await openClock(page)
  await page.getByRole('radio', { name: '团队统计' }).check()
  await page.getByRole('button', { name: '上个月' }).click()
  await expect(page.getByText(/^上班$/).first()).toBeVisible()
  await page.getByRole('button', { name: '成员' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '全员汇总' }).click()
  await expect(page.getByRole('region', { name: /全员汇总$/ })).toContainText('出勤')
  // The wait begins before the click and is awaited after it. Begun later, it could miss a
  // download that starts at once.
  const saved = page.waitForEvent('download')
  await page.getByRole('button', { name: '导出 CSV' }).click()
  expect((await saved).suggestedFilename()).toMatch(/^attendance-\d{4}-\d\d\.csv$/)
})

test('a punch at a customer’s waits for its answer over a restart, and counts once', async ({
  account,
  app: page,
  sandbox,
}) => {
  // Triples the time limit, as this test signs in, loses the app to the camera and reloads it.
  test.slow()
  const about = { account: account.username }
  const { org } = sandbox.control({ action: 'organisation', ...about }) as { org: string }
  sandbox.control({ ...everyDay, ...about, org })
  sandbox.control({ action: 'trip', ...about, org, place: '杭州' })
  // A second organisation gives the account something to switch to, which the photo then rules
  // out.
  sandbox.control({ action: 'organisation', ...about })
  await page.goto(`${sandbox.url}/?shell=android`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(page, account, { remember: true })
  await openClock(page)
  await page.getByRole('button', { name: '外勤打卡' }).click()
  const others = page.getByRole('group', { name: '考勤打卡' }).getByRole('button', { name: '云杉连锁' })
  await expect(others).toBeEnabled()
  await page.getByRole('button', { name: /^现场拍照/ }).click()
  await page.getByRole('button', { name: 'Take it, while the phone ends the app' }).click()
  // The app was ended while the picture was being taken, so the way to the clock starts from the
  // beginning. The photo has to have outlived that.
  await openClock(page)
  await page.getByRole('button', { name: '外勤打卡' }).click()
  await expect(page.getByRole('img', { name: '现场照片 1' })).toBeVisible()
  // Another organisation would get nothing of the photos.
  await expect(others).toBeDisabled()

  await loseAnswer(page)
  const sent: (string | null)[] = []
  // The event comes when a request is issued, so the one whose answer gets lost is collected too.
  page.on('request', (request) => {
    if (request.url().endsWith('/attendance/punch') && request.method() === 'POST')
      sent.push(request.postData())
  })
  await page.getByRole('button', { name: '提交外勤上班卡' }).click()
  const retry = page.getByRole('button', { name: '确认上次打卡结果（安全重试）' })
  await expect(retry).toBeVisible()

  await page.reload()
  await openClock(page)
  // After the reload the outcome of the field punch is still open, and until it is settled an
  // ordinary punch is barred. The pattern takes either direction, whichever is due.
  await expect(page.getByRole('button', { name: /^[上下]班打卡$/ })).toBeDisabled()
  await retry.click()
  await expect(page.getByText(/^打卡成功 · 上班打卡成功.*云杉连锁$/)).toBeVisible()
  // The retry has to repeat the first body exactly, even though the page was reloaded in between.
  // Comparing with a list of two also fixes the count: a third request fails here just as a
  // changed one does.
  expect(sent).toEqual([sent[0], sent[0]])
  await expect(page.getByRole('button', { name: '下班打卡', exact: true })).toBeEnabled()
  await page.getByText('外勤 · 杭州').click()
  await page.getByRole('button', { name: '查看现场照片 (1)' }).click()
  await expect(page.getByRole('img', { name: /^field-/ })).toBeVisible()
})
