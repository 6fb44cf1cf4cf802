/*
 * Measures a mail folder of 5,000 messages: how soon its newest mail shows after a tap, and how
 * smoothly the list scrolls. The sandbox fills the mailbox and adds its account before sign-in,
 * and each opening waits for the app to report that it's synced. The scrolling part begins with a
 * fresh load and makes the list long first.
 */
import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { press } from './measure/press.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'

/** A folder of 5,000 mails in the built app, on a phone whose processor is four times as slow as this one. */

const { browser, close, devTools, page, sandbox, signIn, slow } = await openPhone('measure/watchOpening.js')
const shell = '?shell=android&mailWindow=5000'
const email = 'busy@163.com'
const button = (name: string | RegExp) => page.getByRole('button', { name })
/**
 * The first sync of 5,000 mails may take longer than the test tool's usual 30 seconds.
 */
const synced = () => page.getByRole('button', { name: '已同步' }).waitFor({ timeout: 120_000 })

try {
  sandbox.control({ action: 'mailAccountGone', email: 'demo@163.com' })
  sandbox.control({ action: 'mailAccountGone', email: 'demo@outlook.com' })
  sandbox.control({ action: 'mailbox', email, mails: 5000 })
  sandbox.control({ action: 'mailAccount', email })
  await signIn(shell)
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).tap()
  await button(/^组织 /).tap()
  await button('邮箱').tap()
  await synced()

  const openings: number[] = []
  for (let round = 0; round < 7; round++) {
    // Goes to another folder first, so the tap on the inbox is a real change of folder.
    await button('已发送').tap()
    await synced()
    await page.waitForTimeout(800)
    await slow()
    // Void keeps evaluate from waiting for a promise that only the tap below can settle.
    await page.evaluate(`void (globalThis.shown = opening('button:first-child:has(time)', 'Budget review'))`)
    await button(/^收件箱/).tap()
    openings.push((await page.evaluate('shown')) as number)
    await slow(false)
    // A sync still running would take processor time from the next round.
    await synced()
  }
  report('from the tap on a folder of 5,000 mails to the newest, ms', median(openings), 300)

  // Loads the page anew with the same query as at sign-in, and uses press from here on so that
  // scrolling isn't tied to the main thread.
  await page.goto(`${sandbox.url}/${shell}`)
  for (const words of ['我的', '组织', '邮箱']) await press(page, words)
  await press(page, '已同步')
  await page.waitForTimeout(20_000)
  // Lengthens the list before the processor is slowed, so that long swipes have enough to scroll
  // through.
  for (let pages = 0; pages < 25; pages++) await press(page, '加载更多')
  await page.waitForTimeout(2000)
  await slow()
  const late: number[] = []
  // The list starts at its top, so the first swipe goes up and gives the one down its way back.
  for (const direction of ['up', 'down', 'up'] as const) {
    late.push(await lateFrames(browser, page, () => swipe(devTools, 5, 150, direction)))
    await page.waitForTimeout(1000)
  }
  report('frames of 100 that come late while a thumb scrolls it', median(late), 5)
} finally {
  await close()
}
