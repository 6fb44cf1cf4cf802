/*
 * Drives two windows that share one phone through a run of network troubles while a hundred
 * numbered messages are written, then compares what the sandbox relay holds with what was written.
 * The replaced fetch reads its deadlines from `until`; a trouble without an entry there goes to
 * the sandbox as an order. A window can be loaded anew in the middle, which signs in again over
 * the same phone. Failed messages are retried until neither window has anything unsent, and only
 * then are the relay's rows counted.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { sleep } from '#platform/clock.ts'
import { testPhone } from '#relay/testPhone.ts'
import { startSandbox } from '../../../../sandbox/server.ts'
import { chatsOf } from '../../../../sandbox/services/messaging/Chats.ts'
import { followRelay } from '../news/followRelay.ts'
import { signInTo } from '../testSignIn.ts'
import { memoryPhone } from '../testSurroundings.ts'
import { linkTroubles, type NetworkTrouble, writeThroughTrouble } from './testTroubles.ts'
import { numberOf, type TestMessage, TestWriter } from './testWriter.ts'

vi.stubGlobal('window', new EventTarget())

const seed = Number(process.env.SEED ?? 3)

const wholeFetch = fetch
/**
 * The moments, in milliseconds, up to which each trouble lasts. Zero lies in the past and so means
 * that the trouble is off.
 */
const until: Record<NetworkTrouble, number> = { noNetwork: 0, lostReplies: 0, slowNetwork: 0 }
vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
  if (Date.now() < until.slowNetwork) await sleep(300)
  if (Date.now() < until.noNetwork) throw new TypeError('Failed to fetch')
  const reply = await wholeFetch(...request)
  // The app sees the same error as without a network, but here the request has already been
  // answered and only the answer is lost. Sending again must therefore not store a second message.
  if (Date.now() < until.lostReplies) throw new TypeError('Failed to fetch')
  return reply
})

const phones = testPhone(startSandbox)
let username: string
let account: Record<string, string>
beforeAll(async () => {
  account = phones.newAccount()
  username = account.username!
})

const order = (action: string, more: object) => phones.sandbox.control({ action, account: username, ...more })

/** A window of the app whose page can be loaded anew. */
async function openWindow(convs: readonly string[], phone: ReturnType<typeof memoryPhone>) {
  async function load() {
    // The deadlines are shared, so a reload of one window quiets the line for the other as well.
    Object.assign(until, { noNetwork: 0, lostReplies: 0, slowNetwork: 0 })
    for (const trouble of linkTroubles) if (trouble !== 'cut') order(trouble, { ms: 0 })
    const { close, messaging } = await signInTo(phones, account, phone, { findsRelayAfterMs: 200 })
    const stop = followRelay(messaging)
    await vi.waitFor(() => expect(messaging.chats.snapshot().isLoaded).toBe(true))
    const end = () => {
      stop()
      close()
    }
    return { writer: new TestWriter(messaging, convs), end }
  }
  let page = await load()
  return {
    // Looks up `page` at each call, because a reload puts another writer in its place.
    send: (message: TestMessage) => page.writer.send(message),
    again: (message: TestMessage) => page.writer.again(message),
    resume: (message: TestMessage) => page.writer.resume(message),
    retryFailed: () => page.writer.retryFailed(),
    discard: (message: TestMessage) => page.writer.discard(message),
    idOf: (conv: string) => page.writer.idOf(conv),
    unsent: () => page.writer.unsent(),
    shown: () => page.writer.shown(),
    end: () => page.end(),
    async reload() {
      page.end()
      page = await load()
    },
  }
}

test('whatever happens on the way, each message arrives once', async () => {
  const groups = ['徒步', '周会', '聚餐'].map((title) => order('group', { title, members: ['lin'] }))
  const own = groups.map((chat) => (chat as { conv: string }).conv)
  const convs = [...own, `s:${username}`, 'new:lin', 'new:yuan']
  const phone = memoryPhone()
  const windows = [await openWindow(convs, phone), await openWindow(convs, phone)]
  const numbers = Array.from({ length: 100 }, (_, at) => at + 1)
  const disturb = async (trouble: string, ms: number) => {
    if (trouble in until) until[trouble as NetworkTrouble] = Date.now() + ms
    else order(trouble, { ms: Math.round(ms) })
    if (trouble === 'delay') setTimeout(() => order('delay', { ms: 0 }), ms)
  }
  const deleted = await writeThroughTrouble({ windows, disturb }, convs, numbers, seed)

  await vi.waitFor(
    async () => {
      // Retried in every round, since a retry can fail too.
      for (const window of windows) await window.retryFailed()
      expect(windows.map((window) => window.unsent())).toEqual([[], []])
    },
    { timeout: 30_000, interval: 300 },
  )
  const chats = chatsOf(phones.sandbox.world).of(phones.sandbox.world.accounts.get(username)!)
  const ids = convs.map(windows[0]!.idOf)
  const rowsOf = (conv: string) => chats.find(({ id }) => id === conv)!.messages
  const stored = () =>
    ids.map((conv) => rowsOf(conv).flatMap((row) => (row.type === 'revoke' ? [] : numberOf(row))))
  const arrived = stored().flat().filter(Boolean)
  // What was deleted may have been at the relay already, and the line too bad to withdraw it.
  const wanted = numbers.filter((number) => !deleted.has(number) || arrived.includes(number))
  // A duplicate or a loss both show here: [1, 2, 2, 3] and [1, 3] each differ from [1, 2, 3].
  expect(arrived.sort((a, b) => a - b)).toEqual(wanted)
  // Without a deletion the run would not have tried the exception made above.
  expect(deleted.size).toBeGreaterThan(0)
  for (const window of windows) {
    await vi.waitFor(async () => expect(await window.shown()).toEqual(stored()))
    window.end()
  }
}, 90_000)
