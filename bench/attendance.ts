import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** How 300 people have worked in a month, on a phone whose processor is four times as slow as this one. */

const { close, page, sandbox, signIn, slow } = await openPhone('attendance/watchStatistics.js')
const tab = (name: string) => page.getByRole('radio', { name })

try {
  const account = sandbox.demo.username
  const order = { action: 'organisation', account, people: 300, role: 'admin' }
  const { org } = sandbox.control(order) as { org: string }
  sandbox.control({ action: 'years', org })
  await signIn()
  sandbox.control({ action: 'attendanceNotice', account, org, kind: 'missed', daysAgo: 1 })
  await page.getByRole('button', { name: /^有一次打卡缺失/ }).click()
  await page.getByRole('button', { name: '返回打卡' }).click()
  await tab('团队统计').waitFor()
  // The app still fetches what comes after its start.
  await page.waitForTimeout(4000)
  const rounds: number[] = []
  for (let round = 0; round < 7; round++) {
    await slow()
    await page.evaluate('void (globalThis.shown = statisticsShown())')
    await tab('团队统计').check()
    rounds.push((await page.evaluate('shown')) as number)
    await slow(false)
    await tab('打卡').check()
    await page.waitForTimeout(500)
  }
  report('from the data of 300 people to their statistics, ms', median(rounds), 200)
} finally {
  await close()
}
