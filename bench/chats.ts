import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { startSandbox } from '../sandbox/server.ts'
import { chromiumPath } from '../scripts/chromium.ts'
import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { press } from './measure/press.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'

/** A group with 5,000 messages in the built app, on a phone whose processor is four times as slow as this one. */

const slowdown = 4
const messages = 5000
const title = '很忙的群'

const sandbox = await startSandbox({ app: 'dist' })
const browser = await chromium.launch({ executablePath: chromiumPath() })
const context = await browser.newContext({
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  locale: 'zh-CN',
  hasTouch: true,
})
const page = await context.newPage()
const devTools = await context.newCDPSession(page)
const button = (name: string | RegExp) => page.getByRole('button', { name })
const slow = (rate: number) => devTools.send('Emulation.setCPUThrottlingRate', { rate })
const order = (action: string, more: object) =>
  sandbox.control({ action, account: sandbox.demo.username, ...more }) as { conv: string }

try {
  const { conv } = order('group', { title, members: ['lin', 'chen'] })
  order('messages', { conv, count: messages })
  await signIn()
  await page.getByRole('navigation').getByRole('button', { name: /^聊天/ }).tap()

  const openings: number[] = []
  for (let round = 0; round < 6; round++) {
    await button(new RegExp(title)).first().waitFor()
    await page.waitForTimeout(800)
    await slow(slowdown)
    await page.evaluate("void (globalThis.shown = opening('.im-thread-page [data-seq]'))")
    await button(new RegExp(title)).first().tap()
    openings.push((await page.evaluate('shown')) as number)
    await slow(1)
    await page.waitForTimeout(1000)
    if (round < 5) await button('返回').first().tap()
  }
  // The first time nothing is kept yet.
  report('from the tap on a chat to its newest messages, ms', median(openings.slice(1)), 300)

  for (let round = 0; round < 8; round++) order('show', { conv, from: 'lin' })
  await page.reload()
  const late: number[] = []
  await press(page, title)
  await page.waitForTimeout(3000)
  await slow(slowdown)
  for (let round = 0; round < 3; round++) {
    late.push(await lateFrames(browser, page, () => swipe(devTools, 5, 150, 'down')))
    await press(page, '回到底部')
    await page.waitForTimeout(1000)
  }
  report('frames of 100 that come late while a thumb scrolls up', median(late), 5)

  report('from a key to its letter while 20 messages a second arrive, ms', await slowestKey(conv), 50)
} finally {
  await browser.close()
  await sandbox.close()
}

/** Types for half a minute while others write. */
async function slowestKey(conv: string) {
  await page.getByRole('textbox', { name: '发消息' }).tap()
  // The keyboard takes as long to come.
  await page.waitForTimeout(500)
  await page.evaluate('void (globalThis.keys = keysDrawn())')
  const others = setInterval(() => order('message', { conv, from: 'lin', text: '又来了一条消息' }), 50)
  for (const end = Date.now() + 30_000; Date.now() < end; ) {
    await page.keyboard.press('a')
    await page.waitForTimeout(120)
  }
  clearInterval(others)
  return (await page.evaluate('Math.max(...keys)')) as number
}

async function signIn() {
  const { username, password } = sandbox.demo
  await page.addInitScript(() => localStorage.setItem('tovra.a2hs.v1', '1'))
  for (const file of ['measure/watchOpening.js', 'chats/watchKeys.js'])
    await page.addInitScript({ path: join(import.meta.dirname, file) })
  await page.goto(sandbox.url)
  await page.getByRole('radio', { name: '账号密码' }).click()
  await page.getByLabel('账号', { exact: true }).fill(username)
  await page.getByLabel('密码', { exact: true }).fill(password)
  await page.getByRole('checkbox', { name: /记住密码/ }).check()
  await page.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await button('登录并连接').click()
}
