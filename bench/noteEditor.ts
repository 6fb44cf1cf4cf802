/*
 * Stores one long note in the sandbox, opens it as a user would and types at two places in it. The
 * script in the page collects a time for each input, and the median for each place is held against
 * the limit.
 */
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** Writing in a long note of the built app, on a phone whose processor is four times as slow as this one. */

const title = '全年记录'
const day = (at: number) => `## 第 ${at} 天

早上先看冷柜的**温度**，再把当天的 [[价签]] 换好；数字记在 \`log-${at}.txt\` 里，晚上关门前再对一遍，差得多的写进周报。

- [x] 进货对过单，少的两箱已经跟司机说好明天补
- [ ] 退款试一遍，扫码和现金都要，单子留给小满

> 灯箱晚上九点半自动关，不然楼上会投诉；周末可以晚半个小时，物业那边签过字。

下午客流比上周多了一成，主要是试吃的那几排。新来的同事站了两个小时收银，已经很熟练，下周可以自己开早班。

`

let markdown = ''
// Counts bytes, not characters: a Chinese character takes three in UTF-8.
for (let at = 1; Buffer.byteLength(markdown) < 100_000; at++) markdown += day(at)

const { close, page, sandbox, signIn, slow } = await openPhone('measure/watchKeys.js')

try {
  sandbox.control({ action: 'write-note', account: sandbox.demo.username, title, markdown })
  await signIn()
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).tap()
  await page.getByRole('button', { name: /^个人笔记/ }).tap()
  await page.getByText(title).first().tap()

  const places = { 'at the start': '第 1 天', 'in the middle': '第 60 天' }
  for (const [where, heading] of Object.entries(places)) {
    await page.getByText(heading, { exact: true }).tap()
    await page.waitForTimeout(1500)
    // Empties the same array that the page's listener fills, so nothing from before the typing is
    // counted.
    await page.evaluate('keys.length = 0')
    await slow()
    for (const letter of 'a letter after the other') {
      await page.keyboard.type(letter)
      await page.waitForTimeout(200)
    }
    const keys = await page.evaluate<number[]>('keys')
    // Back to full speed, so that moving to the next place isn't slowed. The text has 24
    // characters; with a time for each, the median is the 13th smallest.
    await slow(false)
    report(`from a key to its frame ${where} of a note of 100 kB, ms`, median(keys), 50)
  }
} finally {
  await close()
}
