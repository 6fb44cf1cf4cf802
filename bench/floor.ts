import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { press } from './measure/press.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'

/** The floor above a list of 300 chats in the built app, on a phone whose processor is four times as slow as this one. */

const { browser, close, devTools, page, sandbox, signIn, slow } = await openPhone()

/** A thumb pulls the page down, and up again before it lets go: it opens nothing. */
async function pull() {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 195, y }] })
  const [top, way, ms] = [300, 400, 1500]
  await touch('touchStart', top)
  const start = performance.now()
  for (let part = 0; part < 1; ) {
    await new Promise((resolve) => setTimeout(resolve, 8))
    part = Math.min(1, (performance.now() - start) / ms)
    await touch('touchMove', top + way * Math.sin(part * Math.PI))
  }
  await touch('touchEnd')
  await new Promise((resolve) => setTimeout(resolve, 400))
}

try {
  sandbox.control({ action: 'chats', account: sandbox.demo.username, count: 300, messages: 2 })
  await signIn()
  await page.waitForTimeout(3000)
  // Whatever has touched the page since its start would have its lists scroll differently.
  await page.reload()
  await page.waitForTimeout(3000)
  await press(page, '聊天')
  await page.waitForTimeout(2000)
  await slow()

  const pulled: number[] = []
  const scrolled: number[] = []
  for (let round = 0; round < 5; round++) {
    pulled.push(await lateFrames(browser, page, pull, 'page'))
    scrolled.push(await lateFrames(browser, page, () => swipe(devTools, 3, 150)))
    await page.evaluate(() => {
      for (const element of document.querySelectorAll('*')) if (element.scrollTop > 0) element.scrollTop = 0
    })
    await page.waitForTimeout(500)
  }
  console.log(pulled, scrolled)
  report('late frames of 100 while the floor follows a finger', median(pulled), 5)
  report('late frames of 100 while the list below it scrolls', median(scrolled), 5)
} finally {
  await close()
}
