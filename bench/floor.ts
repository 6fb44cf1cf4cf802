import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { press } from './measure/press.ts'
import { report } from './measure/report.ts'

/** Pulling down a list of 300 chats in the built app, on a phone whose processor is four times as slow as this one. */

const { browser, close, devTools, page, sandbox, signIn, slow } = await openPhone()

const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
  devTools.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 195, y }] })

/** A thumb draws the page down and up again for some seconds. */
async function pull() {
  const [top, way, ms] = [350, 300, 3000]
  await touch('touchStart', 300)
  const start = performance.now()
  for (let part = 0; part < 1; ) {
    await new Promise((resolve) => setTimeout(resolve, 8))
    part = Math.min(1, (performance.now() - start) / ms)
    await touch('touchMove', top + way * Math.abs(Math.sin(part * 3 * Math.PI)))
  }
  await touch('touchEnd')
}

try {
  sandbox.control({ action: 'chats', account: sandbox.demo.username, count: 300, messages: 2 })
  await signIn()
  await page.waitForTimeout(3000)
  await press(page, '聊天')
  await page.waitForTimeout(2000)
  await slow()
  const late: number[] = []
  for (let round = 0; round < 5; round++) {
    late.push(await lateFrames(browser, page, pull, 'page'))
    await page.waitForTimeout(500)
  }
  report('frames of 100 that come late while a finger pulls the floor down', median(late), 5)
} finally {
  await close()
}
