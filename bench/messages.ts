/*
 * Builds a small test page against a sandbox relay, drives it in two browser windows of one
 * context and compares what the relay stored with what was written and what the windows show.
 * Trouble comes from two sides: requests are held or cut off in the browser's routing, the rest is
 * ordered from the sandbox. Once the writing is over, both are calmed, unsent messages are
 * retried, and only then are the figures taken. A missed limit sets the exit code without
 * throwing, so the later figures and the teardown still follow.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { build, type InlineConfig, preview } from 'vite'
import {
  type NetworkTrouble,
  type Trouble,
  type TroubledWindow,
  writeThroughTrouble,
} from '#im/data/send/testTroubles.ts'
import { numberOf, type TestMessage } from '#im/data/send/testWriter.ts'
import { startSandbox } from '../sandbox/server.ts'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { chromiumPath } from '../scripts/chromium.ts'
import { report } from './measure/report.ts'

/**
 * A thousand texts, photos and voice messages from two windows of the app to five chats, over a network and a relay
 * that fail in every way, while pages are loaded anew and the user signs out and in.
 */

const messages = 1000
const seed = Number(process.env.SEED ?? 1)

const sandbox = await startSandbox({ speed: 20 })
const relay = sandbox.url.replace('http', 'ws')
// Vite puts `VITE_` variables into the code while it builds, so the sandbox has to be running, and
// its address known, before `build` is called.
Object.assign(process.env, { VITE_RELAY_CN: `${relay}/cn`, VITE_RELAY_INTL: `${relay}/intl` })
const root = join(import.meta.dirname, 'messages')
const outDir = await mkdtemp(join(tmpdir(), 'messages-'))
const options = {
  configFile: false,
  root,
  logLevel: 'error',
  build: { outDir, emptyOutDir: true, target: 'esnext', rolldownOptions: { input: join(root, 'page.html') } },
} satisfies InlineConfig
await build(options)
const server = await preview({ ...options, preview: { port: 0 } })
const browser = await chromium.launch({ executablePath: chromiumPath() })

const account = sandbox.control({ action: 'account' }) as { username: string; password: string }
const order = (action: string, more: object) =>
  sandbox.control({ action, account: account.username, ...more }) as { conv: string }
const groups = ['徒步', '周会', '聚餐'].map((title) => order('group', { title, members: ['lin'] }).conv)
/**
 * The order of this list counts: the relay's rows and each window's rows are compared by their
 * position in it.
 */
const convs = [...groups, order('message', { from: 'yuan', text: '在吗' }).conv, `s:${account.username}`]

try {
  const context = await browser.newContext()
  // The route has to be in place before a window opens, or that window's first requests would get
  // past it. It matches the sandbox's address only, so the page's own files, which come from the
  // preview server, load undisturbed.
  const network = await disturbedNetwork(context)
  const windows = [await openWindow(context), await openWindow(context)]
  const disturb = async (trouble: Trouble, ms: number) => {
    // The network takes the three troubles it knows and answers false to the others, which then go
    // to the sandbox. A delay has to be taken back by a timer of its own.
    if (!network.disturb(trouble, ms)) order(trouble, { ms: Math.round(ms) })
    if (trouble === 'delay') setTimeout(() => order('delay', { ms: 0 }), ms)
  }
  const calm = () => {
    network.calm()
    for (const trouble of ['silence', 'deafness', 'delay']) order(trouble, { ms: 0 })
  }
  const phone = {
    windows: windows.map((window) => ({
      ...window,
      reload() {
        // Signing in throws when it gets no token, so loading anew and signing in both need a
        // network that works.
        calm()
        return window.reload()
      },
    })),
    disturb,
    async signOutAndIn() {
      calm()
      // Has to be asked before signing out: these numbers are handed back as the ones that signing
      // out may drop. Both windows are out before the first one signs in again.
      const unsent = await Promise.all(windows.map((window) => window.unsent()))
      for (const window of windows) await window.signOut()
      for (const window of windows) await window.signIn()
      return unsent.flat()
    },
  }
  // Counts from 1, so that `filter(Boolean)` further down can't throw away a real message as if it
  // had no number.
  const numbers = Array.from({ length: messages }, (_, at) => at + 1)
  const dropped = await writeThroughTrouble(phone, convs, numbers, seed)

  calm()
  const unsent = async () => (await Promise.all(windows.map((window) => window.unsent()))).flat()
  // Retries twice a second for up to a minute. What is still unsent then isn't waited for any
  // longer and shows up in the figures.
  const deadline = Date.now() + 60_000
  while ((await unsent()).length && Date.now() < deadline) {
    for (const window of windows) await window.retryFailed()
    await new Promise((resolve) => setTimeout(resolve, 500))
  }
  // The others may still be answering.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  const chats = chatsOf(sandbox.world).of(sandbox.world.accounts.get(account.username)!)
  // Read straight from the sandbox's memory in this process, so no trouble of the network can
  // colour it.
  const stored = convs.map((conv) => chats.find(({ id }) => id === conv)!.messages.map(numberOf))
  const mine = stored.flat().filter(Boolean)
  const arrived = new Set(mine)
  // If 1, 2 and 3 were written, the relay holds 1, 1 and 3, and 2 was dropped by signing out, then
  // none is lost and 3 − 2 = 1 is doubled.
  report('messages lost', numbers.filter((number) => !arrived.has(number) && !dropped.has(number)).length, 0)
  report('messages doubled', mine.length - arrived.size, 0)
  report('messages that don’t show as sent', (await unsent()).length, 0)
  const shown = await Promise.all(windows.map((window) => window.shown()))
  const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)
  // Order matters as much as content here. Each window counts by itself, so one chat that is wrong
  // in both windows makes two.
  const different = shown.flatMap((window) => window.filter((rows, at) => !isSame(rows, stored[at])))
  report('conversations that look different from the relay’s', different.length, 0)
  report('requests that the relay had to refuse as wrong', sandbox.faults().length, 0)
  console.log(`(${dropped.size} unsent messages were dropped by signing out.)`)
} finally {
  await browser.close()
  await sandbox.close()
  await server.close()
  await rm(outDir, { recursive: true })
}

/** Every request passes here, and fares as the network does just now. */
async function disturbedNetwork(context: BrowserContext) {
  // Moments at which each trouble ends; 0 is long past and means none. A slow request is held for
  // 300 ms and then still meets whatever else is going on by that time.
  const until: Record<NetworkTrouble, number> = { noNetwork: 0, lostReplies: 0, slowNetwork: 0 }
  await context.route(`${sandbox.url}/**`, async (route) => {
    if (Date.now() < until.slowNetwork) await new Promise((resolve) => setTimeout(resolve, 300))
    if (Date.now() < until.noNetwork) return route.abort()
    if (Date.now() >= until.lostReplies) return route.continue()
    // The request does reach the relay and takes effect there; only the page is told that it
    // failed. This is how a message sent again could come to be stored twice.
    await route.fetch().catch(() => {})
    await route.abort()
  })
  return {
    disturb(trouble: Trouble, ms: number) {
      if (!(trouble in until)) return false
      until[trouble as NetworkTrouble] = Date.now() + ms
      return true
    },
    calm: () => Object.assign(until, { noNetwork: 0, lostReplies: 0, slowNetwork: 0 }),
  }
}

async function openWindow(context: BrowserContext) {
  const page = await context.newPage()
  page.on('pageerror', (error) => console.error(error.message))
  // The call is put together as source text, so whatever is given must survive JSON. `writer` is
  // looked up at each call, which is why these functions go on working after a new sign-in.
  const ask = <Answer>(what: string, ...given: unknown[]) =>
    page.evaluate(`user.${what}(...${JSON.stringify(given)})`) as Promise<Answer>
  const signIn = () => ask('signIn', account.username, account.password, convs)
  await start(page)
  await signIn()
  return {
    send: (message: TestMessage) => ask<boolean>('writer.send', message),
    again: (message: TestMessage) => ask<boolean>('writer.again', message),
    resume: (message: TestMessage) => ask<boolean>('writer.resume', message),
    retryFailed: () => ask('writer.retryFailed'),
    unsent: () => ask<number[]>('writer.unsent'),
    shown: () => ask<number[][]>('writer.shown'),
    signOut: () => ask('signOut'),
    signIn,
    async reload() {
      await start(page)
      await signIn()
    },
  } satisfies TroubledWindow & Record<string, unknown>
}

async function start(page: Page) {
  await page.goto(`${server.resolvedUrls?.local[0]}page.html`)
  // `goto` alone doesn't promise that the page's script has set `user`, and the next call needs
  // it.
  await page.waitForFunction('window.user')
}
