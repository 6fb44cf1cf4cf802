/*
 * Builds a test page against a sandbox relay and uses it for two runs, each with an account of its
 * own. The first loads a full notebook five times and takes medians. The second lets two phones
 * act on one notebook at once under trouble, then calms them, lets them settle and compares their
 * notes with each other and with the words each page has reported as stored or removed. The limits
 * are judged by `report`, which doesn't throw, so the teardown comes at the end either way.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { type Browser, chromium } from '@playwright/test'
import { build, type InlineConfig, preview } from 'vite'
import { seededRandom } from '#im/data/send/testTroubles.ts'
import type { NotebookPage } from '#notebook/notes/note.ts'
import { startSandbox } from '../sandbox/server.ts'
import { chromiumPath } from '../scripts/chromium.ts'
import { median } from './measure/median.ts'
import { report } from './measure/report.ts'
import { type Account, Phone } from './notebook/Phone.ts'

/**
 * A notebook with a thousand notes on a slow phone; then a thousand things done to one notebook on two phones, whose
 * network fails in every way and whose app is loaded anew or killed at any moment.
 */

const notes = 1000
/**
 * Both can be set from outside, for a shorter run or for other chances.
 */
const acts = Number(process.env.ACTS ?? 1000)
const seed = Number(process.env.SEED ?? 1)

interface Text {
  id: string
  version: number
  page: NotebookPage
}

const sandbox = await startSandbox({ speed: 20 })
const relay = sandbox.url.replace('http', 'ws')
// Has to come before `build`, which writes these addresses into the page.
Object.assign(process.env, { VITE_RELAY_CN: `${relay}/cn`, VITE_RELAY_INTL: `${relay}/intl` })
const root = join(import.meta.dirname, 'notebook')
const outDir = await mkdtemp(join(tmpdir(), 'notebook-'))
const options = {
  configFile: false,
  root,
  logLevel: 'error',
  build: { outDir, emptyOutDir: true, target: 'esnext', rolldownOptions: { input: join(root, 'page.html') } },
} satisfies InlineConfig
await build(options)
const server = await preview({ ...options, preview: { port: 0 } })
const places = { app: new URL('page.html', server.resolvedUrls!.local[0]).href, relay: sandbox.url }
const browser = await chromium.launch({ executablePath: chromiumPath() })

try {
  await measureManyNotes(browser)
  await writeThroughTrouble(browser)
  report('requests that the relay had to refuse as wrong', sandbox.faults().length, 0)
} finally {
  await browser.close()
  await sandbox.close()
  await server.close()
  await rm(outDir, { recursive: true })
}

function newAccount() {
  const account = sandbox.control({ action: 'account' }) as Account
  const order = (action: string, more: object) =>
    sandbox.control({ action, account: account.username, ...more })
  return { ...account, order }
}

async function measureManyNotes(browser: Browser) {
  const { order, ...account } = newAccount()
  const markdown = '每周一上午过一遍上周的进展，然后决定这一周先做什么。\n'.repeat(80)
  for (let at = 0; at < notes; at++) order('write-note', { title: `笔记 ${at}`, markdown, folder: '工作' })
  const phone = await Phone.open(browser, places, account, seed)
  // The notes must have come to the phone first, so that the rounds measure a notebook that is
  // already there.
  await phone.settle()
  const openings: { shown: number; whole: number }[] = []
  const savings: { ms: number; longest: number }[] = []
  for (let round = 0; round < 5; round++) {
    await phone.reload()
    // Signs in without opening the notebook, since the opening is what gets measured next. The
    // processor is slowed only after that, and is fast again before settling.
    await phone.signIn(false)
    await phone.slow(4)
    openings.push(await phone.ask('opening'))
    savings.push(await phone.ask('saving'))
    await phone.slow(1)
    await phone.settle()
  }
  report('until a thousand notes are listed, ms', median(openings.map(({ shown }) => shown)), 300)
  report('until each can be opened, ms', median(openings.map(({ whole }) => whole)), 1000)
  report('until a note is stored among them, ms', median(savings.map(({ ms }) => ms)), 100)
  report('the page stood still for it, ms', median(savings.map(({ longest }) => longest)), 50)
  await phone.close()
}

async function writeThroughTrouble(browser: Browser) {
  const { order: _, ...account } = newAccount()
  // Both phones draw from this one sequence. The seed fixes the numbers, but which phone gets
  // which depends on timing, so a run with the same seed needn't go the same way.
  const random = seededRandom(seed)
  const phones = [
    await Phone.open(browser, places, account, seed),
    await Phone.open(browser, places, account, seed + 1),
  ]
  let next = 0
  await Promise.all(
    phones.map(async (phone) => {
      while (next < acts) {
        // Nothing is awaited between the check and this step, so the two phones can't take the
        // same number.
        const act = next++
        // Not awaited yet, so that trouble can strike in the middle of it. Act 0 gets the word
        // w1000, and writing adds a digit per round, as in w10000 and w10001, so a word found
        // later can be told from all others.
        const done = phone.ask('act', `w${act + 1000}`).catch(phone.mayFail)
        const chance = random()
        // About four acts in a hundred bring up to two seconds of trouble, and about three in a
        // hundred end the app within 300 ms of their start.
        if (chance < 0.04) phone.disturb(random() < 0.5 ? 'cut' : 'deaf', random() * 2000)
        if (chance > 0.97) {
          await new Promise((resolve) => setTimeout(resolve, random() * 300))
          await (random() < 0.5 ? phone.kill() : phone.reload())
          // The act that was cut short has to be over before the next sign-in, or it would run
          // into the new session.
          await done
          await phone.signIn()
        }
        await done
      }
    }),
  )
  for (const phone of phones) phone.calm()
  // Settling one phone may bring news for the other that settled before it, hence several turns.
  for (let round = 0; round < 3; round++) for (const phone of phones) await phone.settle()
  const [one, other] = (await Promise.all(phones.map((phone) => phone.ask<Text[]>('texts')))) as [
    Text[],
    Text[],
  ]
  // Position is enough to pair the notes, because `texts` sorts them by id.
  const isSame = (text: Text, at: number) => isDeepStrictEqual(text, other[at])
  // Comes to 0 only if both lists are equally long and equal at every place.
  report(
    'notes that differ',
    one.filter((text, at) => !isSame(text, at)).length + Math.abs(other.length - one.length),
    0,
  )
  const there = new Set(one.flatMap(({ page }) => page.markdown.split('\n')))
  const stored = new Set(phones.flatMap((phone) => [...phone.stored]))
  const removed = new Set(phones.flatMap((phone) => [...phone.removed]))
  // Each word stands on a line of its own. With a, b and c stored, b removed and only a found, c
  // alone is lost. A removal on either phone excuses a word, whichever phone wrote it.
  const lost = [...stored].filter((word) => !there.has(word) && !removed.has(word))
  report('words lost that nobody has removed', lost.length, 0)
  if (lost.length > 0) console.log(lost.join(' '))
  // Lines a, b and a give 3 − 2 = 1. This is printed for information and fails nothing.
  const copies = one.flatMap(({ page }) => page.markdown.split('\n')).length - there.size
  console.log(
    `(${stored.size} words stored, ${one.length} notes at the end, ${copies} words in several of them.)`,
  )
}
