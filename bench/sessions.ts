/*
 * Fills a computer of the sandbox with sessions, opens the app on a phone and measures how fast
 * the list appears, scrolls and is searched. The sessions and the unfolded folders are prepared
 * before signing in, so the app finds them when it starts. Scrolling and searching need the whole
 * list, which `loadAll` fetches page by page beforehand. Times from an action to its result are
 * taken inside the page, by a watch that `msUntilShown` starts before it acts.
 */
import { assistantOf } from '../sandbox/assistant/assistantOf.ts'
import { Past } from '../sandbox/assistant/history/past.ts'
import { filesOf } from '../sandbox/computer/files.ts'
import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { press } from './measure/press.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'

/** 2,000 sessions of a computer in the built app, on a phone whose processor is four times as slow as this one. */

const sessions = 2000
const folders = 40
const more = '加载更多对话'

const { browser, close, devTools, page, sandbox, signIn, slow } = await openPhone('sessions/watchRows.js')
const computer = sandbox.world.accounts.get(sandbox.demo.username)!.computers[0]!
const button = (name: string | RegExp) => page.getByRole('button', { name })

try {
  writeSessions()
  await unfoldAll()
  await signIn()
  await button(/^Studio Mac/).tap()
  await loadAll()

  const openings: number[] = []
  for (let round = 0; round < 7; round++) {
    await button('切换电脑').tap()
    await page.waitForTimeout(600)
    // Slowed down just for the measured tap; the way back to the choice of computers runs at full
    // speed.
    await slow()
    // Each title begins with this character, so any session that appears ends the wait.
    openings.push(await msUntilShown('click', '第', () => button(/^Studio Mac/).tap()))
    await slow(false)
    await page.waitForTimeout(600)
  }
  report('from the tap on a computer to its sessions, ms', median(openings), 150)

  await page.reload()
  await press(page, 'Studio Mac')
  await loadAll()
  await page.waitForTimeout(2000)
  // From here on the processor stays slow until the end.
  await slow()
  const lateWhile = async (times: number, ms: number) => {
    const rounds: number[] = []
    for (let round = 0; round < 3; round++) {
      // Each round starts at the top, so that none runs into the end of the list sooner than
      // another.
      await toTop()
      rounds.push(await lateFrames(browser, page, () => swipe(devTools, times, ms)))
    }
    return median(rounds)
  }
  report('frames of 100 that come late while a thumb scrolls', await lateWhile(4, 400), 5)
  report('frames of 100 that come late while the sessions fly past', await lateWhile(8, 60), 5)

  const field = page.getByRole('searchbox', { name: '搜索对话' })
  await toTop()
  await field.focus()
  const letters: number[] = []
  for (const [at, letter] of [...'1987'].entries()) {
    // Each beginning of 1987 is the number of a session too. The title closes the number off, so
    // the one for 198 doesn't match session 1987.
    const found = title(['1', '19', '198', '1987'][at]!)
    letters.push(await msUntilShown('input', found, () => page.keyboard.type(letter)))
    await page.waitForTimeout(500)
  }
  report('from a letter to the sessions that it leaves, ms', median(letters), 100)
} finally {
  await close()
}

function title(place: number | string) {
  return `第 ${place} 段`
}

function folder(place: number) {
  return filesOf(computer).inHome(`code/project-${place}`)
}

function writeSessions() {
  const assistant = assistantOf(computer)
  for (let place = 1; place <= sessions; place++) {
    // Each session is a minute older than the one before; the last lies about 33 hours back.
    const { messages } = new Past(`many-${place}`, Date.now() - place * 60_000).user('在吗').reply('在')
    // Spreads the sessions evenly, 50 to a folder: number 1 goes to project-1, number 40 to
    // project-0.
    const cwd = folder(place % folders)
    assistant.open({ id: `many-${place}`, world: 'code', title: `${title(place)}对话`, cwd, messages })
  }
}

/** Without Playwright's own way, as `press` does. */
async function loadAll() {
  // Runs inside the page, where variables of this module don't exist, so the words are handed over
  // as an argument.
  const isThere = (words: string) => document.querySelector('[data-sessions]')!.textContent.includes(words)
  do {
    await press(page, more)
    await page.waitForTimeout(500)
  } while (await page.evaluate(isThere, more))
  await toTop()
}

async function toTop() {
  await page.evaluate(() =>
    document.querySelector('[data-session]')!.closest('[data-sessions]')!.scrollTo(0, 0),
  )
  await page.waitForTimeout(500)
}

async function msUntilShown(event: string, text: string, action: () => Promise<void>) {
  const watch = `shownAfter(${JSON.stringify(event)}, ${JSON.stringify(text)})`
  // `void` keeps `evaluate` from waiting for the promise, which can't resolve before the action.
  // It is kept on the global object and awaited after the action.
  await page.evaluate(`void (globalThis.shown = ${watch})`)
  await action()
  return (await page.evaluate('shown')) as number
}

/** All folders but the first are open. */
async function unfoldAll() {
  // Projects 1 to 39 are listed; project-0 is left out and stays folded.
  const open = Array.from({ length: folders - 1 }, (_, at) => folder(at + 1).toLowerCase())
  // An init script runs before the page's own scripts on every load, so the folders are open after
  // the reload as well.
  await page.addInitScript(
    ([key, keys]) => localStorage.setItem(key!, keys!),
    [`tovra.code.projectGroups.v1:${computer.account.id}|${computer.device}`, JSON.stringify(open)],
  )
}
