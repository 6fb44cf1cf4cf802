/*
 * Counts the letters that get lost when someone types into a remote browser faster than the line
 * answers. The phone's sockets run through a relay that holds back each message, and the sandbox
 * then tells what the remote page received. A letter comes every 100 ms against a round trip of
 * 150 ms, so typing never waits for an answer.
 */
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** Quick fingers in the browser of an assistant, over a slow line and without a live picture. */

const halfTripMs = 75
const betweenLettersMs = 100
const text = 'The quick brown fox jumps over the lazy dog, and 12 more of them follow it.'
const computer = { device: 'pc-studio' }

const { close, page, sandbox, signIn } = await openPhone()
const browser = () =>
  (sandbox.control({ action: 'viewedPages', ...computer }) as { values: { name: string } }[])[0]

try {
  // The route has to stand before sign-in, because it catches only sockets that are opened after
  // it.
  await page.routeWebSocket(/\/(cn|intl)\//, (phone) => {
    const relay = phone.connectToServer()
    const late = (send: (message: string | Buffer) => void) => (message: string | Buffer) =>
      void setTimeout(() => send(message), halfTripMs)
    phone.onMessage(late((message) => relay.send(message)))
    relay.onMessage(late((message) => phone.send(message)))
  })
  sandbox.control({ action: 'viewedBrowser', ...computer, hasVideo: false })
  await signIn()
  await page.getByRole('navigation').getByRole('button', { name: '助理' }).tap()
  await page.getByRole('button', { name: '更多', exact: true }).first().tap()
  await page.getByRole('menuitem', { name: '浏览器' }).tap()
  await page.getByText('AI 正在使用这个浏览器').waitFor()
  await page.getByAltText('浏览器实时画面').waitFor()

  await page.getByRole('textbox', { name: '网页输入' }).first().tap()
  const start = performance.now()
  for (let at = 0; at < text.length; at++) {
    // Each letter is due at a time counted from the start, so delays don't add up: the one at
    // index 10 is due after 1000 ms, and a late one is typed at once.
    const wait = start + at * betweenLettersMs - performance.now()
    if (wait > 0) await page.waitForTimeout(wait)
    await page.keyboard.type(text[at]!)
  }
  await page.waitForTimeout(3000)
  const arrived = browser()?.values.name ?? ''
  // Only a clean beginning of the text counts as partly arrived: 5 right letters lose the rest,
  // but one that is missing or doubled in the middle loses them all.
  const isInOrder = [...arrived].every((letter, at) => letter === text[at])
  report(
    `of ${text.length} letters, typed 10 a second at 150 ms a round trip, lost`,
    isInOrder ? text.length - arrived.length : text.length,
    0,
  )
} finally {
  await close()
}
