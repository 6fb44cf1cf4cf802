import type { Locator } from '@playwright/test'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** Moving about in the built app on a slow phone: tabs, panes, sheets, and an answer that nobody looks at. */

const tabs = ['助理', '我的', '代码']

const { browser, close, devTools, page, signIn, slow } = await openPhone('shell/watchTaps.js')

try {
  await signIn()
  for (const name of tabs) await visit(name)
  await slow()
  await devTools.send('Performance.enable')
  const workMs = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics')
    const ours = metrics.filter(({ name }) => /^(Script|Layout|RecalcStyle)Duration$/.test(name))
    return ours.reduce((sum, { value }) => sum + value * 1000, 0)
  }

  for (let round = 0; round < 9; round++) for (const name of tabs) await visit(name)
  const shown = (await page.evaluate('shown')) as Record<string, number[]>
  for (const name of tabs) report(`from the tap to the tab ${name}, ms`, median(shown[name]!), 100)

  report('frames of 100 that drop while panes and sheets move', await droppedFrames(), 5)

  await visit('助理')
  await page.getByRole('textbox').fill('长文')
  await page.keyboard.press('Enter')
  await button('同意').click()
  await button('停止').waitFor()
  await visit('我的')
  const before = await workMs()
  await page.waitForTimeout(5000)
  report('work each second for an answer that nobody looks at, ms', ((await workMs()) - before) / 5, 200)
} finally {
  await close()
}

function button(name: string | RegExp) {
  return page.getByRole('button', { name, exact: true })
}

/** Presses as long as a finger does, and lets everything that moves come to rest. */
async function tap(target: Locator) {
  await target.click({ delay: 80 })
  await page.waitForTimeout(500)
}

async function visit(tab: string) {
  await tap(page.getByRole('navigation').getByRole('button', { name: tab }))
}

/** Goes through everything that slides, and asks the compositor how many frames came too late. */
async function droppedFrames() {
  await visit('助理')
  await browser.startTracing(page, { categories: ['benchmark'] })
  for (let round = 0; round < 3; round++) {
    await tap(button(/切换助理/))
    await tap(button('全部助理与电脑'))
    await tap(button('返回'))
    await visit('我的')
    await tap(button(/^企业子账号/))
    await tap(button('返回'))
    await visit('助理')
  }
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: TraceEvent[]
  }
  const counts = traceEvents.flatMap(({ name, args }) =>
    name === 'FrameSequenceTrackerV3' && args.name === 'CompositorAnimation' ? (args.args?.data ?? []) : [],
  )
  // Each report goes on counting from the one before, until the browser starts anew.
  const totals = counts.filter(({ expected }, at) => expected > (counts[at + 1]?.expected ?? 0))
  const sum = (field: keyof FrameCounts) => totals.reduce((total, count) => total + count[field], 0)
  if (!sum('expected')) throw new Error('The browser counted no frames.')
  return (sum('dropped_v4') / sum('expected')) * 100
}

interface FrameCounts {
  expected: number
  dropped_v4: number
}

interface TraceEvent {
  name: string
  args: { name?: string; args?: { data: FrameCounts } }
}
