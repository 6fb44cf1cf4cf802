import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { assistantOf } from '../sandbox/assistant/assistantOf.ts'
import { Past } from '../sandbox/assistant/history/past.ts'
import { mainSessionId } from '../sandbox/assistant/session.ts'
import { startSandbox } from '../sandbox/server.ts'
import { chromiumPath } from '../scripts/chromium.ts'
import { reply } from './streaming/longReply.ts'

/** A conversation of 500 messages in the built app, on a phone whose processor is four times as slow as this one. */

const slowdown = 4
const exchanges = 250
const newest = `怎样把第 ${exchanges} 个接口做快`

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
const tabs = page.getByRole('navigation')

try {
  writePast()
  await signIn()
  await tabs.getByRole('button', { name: '助理' }).tap()
  await page.getByText(newest).waitFor()
  await page.waitForTimeout(2000)

  const openings: number[] = []
  for (let round = 0; round < 7; round++) openings.push(await openFromCopy())
  report('from the tap to the newest messages, ms', median(openings), 300)

  await switchTo('Old ThinkPad')
  const before = await memory()
  await switchTo('Studio Mac')
  await loadEverything()
  const open = await memory()
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  report('frames of 100 that come late while a finger scrolls up', await lateFrames(), 5)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  await switchTo('Old ThinkPad')
  const closed = await memory()
  report('memory that 500 messages take, MB', open - before, 100)
  report('what is left of it when the conversation is closed, MB', closed - before, 10)
} finally {
  await browser.close()
  await sandbox.close()
}

function writePast() {
  const computer = sandbox.world.accounts.get(sandbox.demo.username)!.computers[0]!
  const past = new Past('bench', Date.now() - 90 * 86_400_000)
  for (let n = 1; n <= exchanges; n++) past.user(`第 ${n} 个接口为什么慢？`).reply(reply(n))
  assistantOf(computer).find(mainSessionId)!.startOver(past.messages)
}

async function signIn() {
  const { username, password } = sandbox.demo
  await page.addInitScript(() => localStorage.setItem('tovra.a2hs.v1', '1'))
  await page.addInitScript({ path: join(import.meta.dirname, 'measure/watchOpening.js') })
  await page.goto(sandbox.url)
  await page.getByRole('radio', { name: '账号密码' }).click()
  await page.getByLabel('账号', { exact: true }).fill(username)
  await page.getByLabel('密码', { exact: true }).fill(password)
  await page.getByRole('checkbox', { name: /记住密码/ }).check()
  await page.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await page.getByRole('button', { name: '登录并连接' }).click()
}

/** Starts the app anew, lets it come to rest and opens the conversation. */
async function openFromCopy() {
  await tabs.getByRole('button', { name: '代码' }).tap()
  await page.reload()
  await tabs.waitFor()
  await page.waitForTimeout(2500)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  const opening = page.evaluate(
    `opening('.agent-chat article', ${JSON.stringify(newest)})`,
  ) as Promise<number>
  await tabs.getByRole('button', { name: '助理' }).tap()
  const ms = await opening
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  return ms
}

async function switchTo(computer: string) {
  await page.getByRole('button', { name: /切换助理/ }).tap()
  await page.getByRole('dialog').getByRole('button', { name: computer }).tap()
  await page.getByRole('button', { name: new RegExp(`${computer}.*切换助理`) }).waitFor()
  await page.waitForTimeout(1500)
}

async function loadEverything() {
  const earlier = page.getByRole('button', { name: /查看更早的/ })
  while (await earlier.isVisible()) {
    await earlier.tap()
    await page.waitForTimeout(400)
  }
  await page.getByRole('button', { name: '回到底部' }).tap()
  await page.waitForTimeout(1500)
}

/** Megabytes in use once all rubbish is gone. */
async function memory() {
  await page.waitForTimeout(1000)
  await devTools.send('HeapProfiler.collectGarbage')
  const { usedSize } = await devTools.send('Runtime.getHeapUsage')
  return usedSize / 1_048_576
}

async function lateFrames() {
  await browser.startTracing(page, { categories: ['cc', 'benchmark'] })
  const gesture = { x: 195, y: 400, yDistance: 18_000, speed: 3500, gestureSourceType: 'touch' } as const
  await devTools.send('Input.synthesizeScrollGesture', gesture)
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: FrameEvent[]
  }
  const states = traceEvents.flatMap(({ name, args }) =>
    name === 'PipelineReporter' ? (args?.frame_reporter?.state ?? []) : [],
  )
  const shown = states.filter((state) => state.startsWith('STATE_PRESENTED')).length
  const dropped = states.filter((state) => state === 'STATE_DROPPED').length
  return (100 * dropped) / (shown + dropped)
}

interface FrameEvent {
  name: string
  args?: { frame_reporter?: { state: string } }
}

function median(values: readonly number[]) {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[sorted.length >> 1]!
}

function report(what: string, value: number, allowed: number) {
  const verdict = value <= allowed ? 'ok' : 'MISSED'
  if (value > allowed) process.exitCode = 1
  console.log(`${what}: ${value.toFixed(1)} (at most ${allowed}) ${verdict}`)
}
