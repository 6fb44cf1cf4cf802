/*
 * Measures how soon the list of chats appears after a start, and how the app catches up after its
 * connection was cut. The first part reloads the page five times and takes the median. The second
 * opens 50 chats, writes messages to them during a cut, and counts the app's pull requests and the
 * page's long tasks.
 */
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** 300 chats with 100,000 messages in the built app, on a phone whose processor is four times as slow as this one. */

const chats = 300
const missed = { chats: 50, messages: 60 }

const { close, page, sandbox, signIn, slow } = await openPhone('chatList/watch.js')
const order = (action: string, more: object) =>
  sandbox.control({ action, account: sandbox.demo.username, ...more })
/**
 * The lookahead keeps 群 30 from also matching 群 300.
 */
const rowOf = (chat: number) => page.getByRole('button', { name: new RegExp(`^群 ${chat}(?!\\d)`) }).first()
const tab = page.getByRole('navigation').getByRole('button', { name: /^聊天/ })

try {
  const convs = order('chats', { count: chats, messages: 333 }) as string[]
  await signIn()
  await tab.tap()
  await rowOf(chats).waitFor()
  await page.waitForTimeout(3000)

  const waits: number[] = []
  for (let round = 0; round < 5; round++) {
    await slow()
    await page.reload()
    waits.push((await page.evaluate('listShown')) as number)
    await slow(false)
    await page.waitForTimeout(2000)
  }
  report('from the first sight of the app to its list of chats, ms', median(waits), 200)

  await tab.tap()
  // Goes from chat 300 down to 251. The slice of convs below means the same 50 only as long as the
  // ids come in the order of the chats' numbers.
  for (let chat = chats; chat > chats - missed.chats; chat--) await visit(chat)
  const asked: string[] = []
  // Listens only from here on, so the pulls made by the visits aren't counted.
  page.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url())
    if (pathname.endsWith('/im/pull')) asked.push(searchParams.get('conv')!)
  })
  await slow()
  await page.evaluate('blocked.length = 0')
  // The messages have to be written within these 3 seconds, while the phone can't receive them.
  order('cut', { ms: 3000 })
  for (const conv of convs.slice(-missed.chats)) order('messages', { conv, count: missed.messages })
  await page.waitForTimeout(20_000)
  // If 52 requests name 50 different chats, none was forgotten and two were asked again.
  report('chats that were not asked for what was missed', missed.chats - new Set(asked).size, 0)
  report('chats that were asked again', asked.length - new Set(asked).size, 0)
  // The zero stands in when there was no long task, where the maximum of nothing would be
  // -Infinity.
  report('the page blocked meanwhile, ms', (await page.evaluate('Math.max(0, ...blocked)')) as number, 50)
} finally {
  await close()
}

/** Opens a chat, so that the phone has its messages. */
async function visit(chat: number) {
  await page.mouse.move(195, 500)
  // A row far down may not be in the page yet, so the list is scrolled until it is.
  while (!(await rowOf(chat).count())) {
    await page.mouse.wheel(0, 500)
    await page.waitForTimeout(150)
  }
  await rowOf(chat).click()
  await page.locator('[data-seq]').first().waitFor()
  await page.getByRole('button', { name: '返回' }).first().click()
}
