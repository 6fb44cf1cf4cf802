/*
 * Measures a long conversation with the assistant: how fast it opens, how smoothly it scrolls, and
 * what memory it takes and gives back. The past is put into the main session of the first computer
 * before sign-in. Opening is measured over seven fresh starts, scrolling after one more reload,
 * and memory last, by switching between two computers. Scrolling must have come to rest before the
 * switch, because the next tap would otherwise only stop it.
 */
import { assistantOf } from '../sandbox/assistant/assistantOf.ts'
import { Past } from '../sandbox/assistant/history/past.ts'
import { mainSessionId } from '../sandbox/assistant/session.ts'
import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'
import { reply } from './streaming/longReply.ts'

/** A conversation of 500 messages in the built app, on a phone whose processor is four times as slow as this one. */

const exchanges = 250
/**
 * The questions in writePast are worded differently, so this has to match a phrase in reply(250).
 * If it doesn't, the wait after sign-in runs out of time.
 */
const newest = `怎样把第 ${exchanges} 个接口做快`

const { browser, close, devTools, page, sandbox, signIn, slow } = await openPhone('measure/watchOpening.js')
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

  // The test tool's own taps make every list scroll on the main thread, until the page starts anew.
  await page.reload()
  await page.waitForTimeout(4000)
  await slow()
  report(
    'frames of 100 that come late while a finger scrolls up',
    await lateFrames(browser, page, () => swipe(devTools, 5, 150, 'down')),
    5,
  )
  await slow(false)
  await threadRests()

  await switchTo('Old ThinkPad')
  // Read with the other computer open, just as the last reading is, so the two differ only by what
  // the long conversation left behind.
  const before = await memory()
  await switchTo('Studio Mac')
  await loadEverything()
  const open = await memory()
  await switchTo('Old ThinkPad')
  const closed = await memory()
  // With 40 MB before, 110 open and 45 closed, the conversation takes 70 and leaves 5.
  report('memory that 500 messages take, MB', open - before, 100)
  report('what is left of it when the conversation is closed, MB', closed - before, 10)
} finally {
  await close()
}

function writePast() {
  const computer = sandbox.world.accounts.get(sandbox.demo.username)!.computers[0]!
  const past = new Past('bench', Date.now() - 90 * 86_400_000)
  // Each pass adds a question and its reply, so 250 exchanges make 500 messages.
  for (let n = 1; n <= exchanges; n++) past.user(`第 ${n} 个接口为什么慢？`).reply(reply(n))
  assistantOf(computer).find(mainSessionId)!.startOver(past.messages)
}

/** Starts the app anew, lets it come to rest and opens the conversation. */
async function openFromCopy() {
  // Leaves the conversation before the reload, so that it's the tap below that opens it.
  await tabs.getByRole('button', { name: '代码' }).tap()
  await page.reload()
  await tabs.waitFor()
  await page.waitForTimeout(2500)
  await slow()
  // Started but not awaited, because the page must be watching before the tap and the promise
  // settles only after it. JSON.stringify turns the words into a quoted literal for the script.
  const opening = page.evaluate(
    `opening('.agent-chat article', ${JSON.stringify(newest)})`,
  ) as Promise<number>
  await tabs.getByRole('button', { name: '助理' }).tap()
  const ms = await opening
  await slow(false)
  return ms
}

/** A tap on a thread that still flies only stops it. */
async function threadRests() {
  const place = () =>
    page
      .locator('.agent-chat article')
      .last()
      .evaluate((message) => message.getBoundingClientRect().top)
  // NaN equals nothing, so the loop runs at least once. It ends when two readings 300 ms apart are
  // the same.
  let before = Number.NaN
  for (let now = await place(); now !== before; now = await place()) {
    before = now
    await page.waitForTimeout(300)
  }
}

async function switchTo(computer: string) {
  await page.getByRole('button', { name: /切换助理/ }).tap()
  await page.getByRole('dialog').getByRole('button', { name: computer }).tap()
  // The button's name carries the chosen computer, so its appearance shows that the switch is
  // done.
  await page.getByRole('button', { name: new RegExp(`${computer}.*切换助理`) }).waitFor()
  await page.waitForTimeout(1500)
}

async function loadEverything() {
  const earlier = page.getByRole('button', { name: /查看更早的/ })
  // isVisible answers at once instead of waiting, so the pause inside the loop gives the next
  // batch time to arrive before the button is looked for again.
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
  // Both readings that are compared must come after a collection, or their difference would mostly
  // show when the browser last cleaned up.
  await devTools.send('HeapProfiler.collectGarbage')
  const { usedSize } = await devTools.send('Runtime.getHeapUsage')
  return usedSize / 1_048_576
}
