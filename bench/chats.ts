/*
 * Measures a busy group chat in three ways: opening it, scrolling back through it, and typing
 * while others write. All three use one group, which the sandbox fills before sign-in. The
 * processor is slowed just before each measurement and set back between the openings, so loading
 * and going back don't take longer than they must.
 */
import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { press } from './measure/press.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'

/** A group with 5,000 messages in the built app, on a phone whose processor is four times as slow as this one. */

const messages = 5000
const title = '很忙的群'

const { browser, close, devTools, page, sandbox, signIn, slow } = await openPhone(
  'measure/watchOpening.js',
  'chats/watchKeys.js',
)
const button = (name: string | RegExp) => page.getByRole('button', { name })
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
    await slow()
    // The promise settles only after the tap below. Without void, evaluate would wait for it and
    // the tap would never come.
    await page.evaluate("void (globalThis.shown = opening('.im-thread-page [data-seq]'))")
    await button(new RegExp(title)).first().tap()
    openings.push((await page.evaluate('shown')) as number)
    await slow(false)
    await page.waitForTimeout(1000)
    if (round < 5) await button('返回').first().tap()
  }
  // The first time nothing is kept yet.
  report('from the tap on a chat to its newest messages, ms', median(openings.slice(1)), 300)

  for (let round = 0; round < 8; round++) order('show', { conv, from: 'lin' })
  await page.reload()
  const late: number[] = []
  // After the reload the page is touched through press, since the test tool's own taps would make
  // lists scroll on the main thread.
  await press(page, title)
  await page.waitForTimeout(3000)
  await slow()
  for (let round = 0; round < 3; round++) {
    late.push(await lateFrames(browser, page, () => swipe(devTools, 5, 150, 'down')))
    // Back to the newest message, so each round scrolls through the same stretch.
    await press(page, '回到底部')
    await page.waitForTimeout(1000)
  }
  report('frames of 100 that come late while a thumb scrolls up', median(late), 5)

  const keys: number[] = []
  // Each run gives its slowest key, and the median of three keeps one unlucky run from deciding.
  for (let round = 0; round < 3; round++) keys.push(await slowestKey(conv))
  report('from a key to its letter while 20 messages a second arrive, ms', median(keys), 50)
} finally {
  await close()
}

/** Types for half a minute while others write. */
async function slowestKey(conv: string) {
  const field = page.getByRole('textbox', { name: '发消息' })
  // Clears the letters of the run before, which would otherwise make the text longer each time.
  await field.fill('')
  await field.tap()
  // The keyboard takes as long to come.
  await page.waitForTimeout(500)
  // Starts a new list for each run, so a slow key of an earlier one isn't counted again. The list
  // begins with 0, which is the result if no key reaches the 16 ms threshold.
  await page.evaluate('void (globalThis.keys = keysDrawn())')
  // A message every 50 ms makes 20 a second. The timer fires while the loop below awaits.
  const others = setInterval(() => order('message', { conv, from: 'lin', text: '又来了一条消息' }), 50)
  for (const end = Date.now() + 30_000; Date.now() < end; ) {
    await page.keyboard.press('a')
    await page.waitForTimeout(120)
  }
  // A timer left running would add its messages to those of the next run.
  clearInterval(others)
  return (await page.evaluate('Math.max(...keys)')) as number
}
