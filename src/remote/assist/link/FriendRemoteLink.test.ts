/*
 * Drives the link by hand: `sent` collects what the phone gives the relay, `over` the sessions
 * reported as ended, and the manual clock moves timeouts and expiry. `friendsComputer` plays the
 * far side with real keys and encryption, so a test goes from a command to its bind frame, then
 * the greeting, then encrypted questions and answers. Where a session ends, the tests also check
 * that its id stays refused.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { decryptText, encryptText } from '#relay/socket/cipher.ts'
import type { RelayFrame } from '#relay/socket/frames.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { FriendRemoteLink } from './FriendRemoteLink.ts'
import { deriveSessionKey, makeKeyPair } from './sessionKey.ts'

const method = 'remote.desktop.status'
const ended = (message: string) => ({ ok: false, code: 'ASSISTANCE_ENDED', message })
const refused = ended('远程协助已结束，请重新发起邀请。')

let clock: ManualClock
let sent: RelayFrame[]
let over: string[]
let link: FriendRemoteLink

// Each test needs a new link, because all use the id 's' and a link never takes an ended id back.
beforeEach(() => {
  clock = new ManualClock()
  sent = []
  over = []
  link = new FriendRemoteLink({ send: (frame) => sent.push(frame), onEnd: (id) => over.push(id) }, clock)
})

const frameOf = async (t: string) => {
  // Keys and encryption take real asynchronous time that the manual clock doesn't govern, hence
  // the polling. Earlier frames stay in `sent`, so the newest of the type is taken.
  await expect.poll(() => sent.some((frame) => frame.t === t)).toBe(true)
  return sent.findLast((frame) => frame.t === t)!
}

/**
 * Revision 5 is the mark that the tests go below or above: 4 is stale, 6 is news.
 */
const record = (more: object = {}) => ({
  id: 's',
  state: 'active',
  expiresAt: clock.now() + 600_000,
  updatedAt: 5,
  ...more,
})
const state = (more: object) => link.handle({ t: 'friend-remote-state', session: record(more) })

const rawKey = async ({ publicKey }: CryptoKeyPair) =>
  bytesToBase64(new Uint8Array(await crypto.subtle.exportKey('raw', publicKey)))

/** The friend's computer, which has just been asked for its state. */
async function friendsComputer() {
  // Left unawaited, since the command can't be answered until the far side has greeted with its
  // key.
  const answer = link.command('s', method)
  const { publicKey } = await frameOf('friend-remote-bind')
  const own = await makeKeyPair()
  const key = await deriveSessionKey(own.privateKey, String(publicKey), 's')
  const peer = { t: 'friend-remote-peer', role: 'controller', sessionId: 's', session: record() }
  const greet = async (more: object = {}) => link.handle({ ...peer, publicKey: await rawKey(own), ...more })
  const hear = async () =>
    JSON.parse(await decryptText(key, String((await frameOf('friend-remote-to-host')).payload)))
  // The envelope is spread last, so a test can put another session's id inside while the outer
  // frame still says 's'.
  const say = async (envelope: object) =>
    link.handle({
      t: 'friend-remote-from-host',
      sessionId: 's',
      payload: await encryptText(key, JSON.stringify({ sessionId: 's', ...envelope })),
    })
  return { answer, greet, hear, say }
}

test('a command waits for the friend’s key, and each answer counts once', async () => {
  const computer = await friendsComputer()
  await computer.greet({ role: 'host' })
  // Only the bind frame is out: a greeting for the role of host is ignored, and the command still
  // waits.
  expect(sent).toHaveLength(1)
  await computer.greet()
  // The same key once more does no harm, whereas a different one ends the session, as a later case
  // shows.
  await computer.greet()
  const first = await computer.hear()
  expect(first).toMatchObject({ method, params: {}, sessionId: 's', seq: 1 })
  await computer.say({ id: first.id, seq: 3, result: { ok: true } })
  expect(await computer.answer).toEqual({ ok: true })

  const second = link.command('s', method)
  // Until the second command is out, `hear` still returns the first; waiting for number 2 makes
  // sure that the right id is answered.
  await expect.poll(async () => (await computer.hear()).seq).toBe(2)
  const { id } = await computer.hear()
  // Number 3 was used by the first answer, so this one is dropped though its id fits. The next has
  // a fresh number but the wrong session inside, so the command runs into its timeout.
  await computer.say({ id, seq: 3, result: 'again' })
  await computer.say({ id, seq: 4, sessionId: 'other', result: 'elsewhere' })
  await clock.advance(35_000)
  expect(await second).toMatchObject({ ok: false, code: 'ASSISTANCE_TIMEOUT' })
  // The timeout ended the whole session, not just the one command.
  expect(await link.command('s', method)).toEqual(refused)
  expect(over).toEqual(['s'])
})

type Computer = Awaited<ReturnType<typeof friendsComputer>>

// The old record has revision 1, below the 5 of the greeting, and still ends the session: the link
// checks whether a record is live before it compares revisions.
test.each<[string, (computer: Computer) => unknown]>([
  ['another key', async ({ greet }) => greet({ publicKey: await rawKey(await makeKeyPair()) })],
  ['a key that is none', ({ greet }) => greet({ publicKey: 'AAAA' })],
  [
    'a text that the key doesn’t open',
    () => link.handle({ t: 'friend-remote-from-host', sessionId: 's', payload: 'AAAA.AAAA' }),
  ],
  ['the relay’s word', () => link.handle({ t: 'friend-remote-end', sessionId: 's' })],
  ['an old record that says so', () => state({ state: 'ended', updatedAt: 1 })],
  ['a lost socket', () => link.close()],
])('%s ends the session for good', async (_, happens) => {
  const computer = await friendsComputer()
  await computer.greet()
  // Waits until the command has gone out encrypted, so that each case strikes while an answer is
  // pending.
  await computer.hear()
  await happens(computer)
  expect(await computer.answer).toMatchObject({ ok: false })
  expect(link.isCurrent('s')).toBe(false)
  expect(await link.command('s', method)).toEqual(refused)
})

test('only newer records move its end, and what is too long is ignored', async () => {
  const computer = await friendsComputer()
  await computer.greet()
  // Revision 4 is below 5, so this nearer expiry isn't taken over and the session outlives the
  // 2000 ms below.
  await state({ expiresAt: clock.now() + 1000, updatedAt: 4 })
  // One character above the limit of 262144, so it is dropped before decryption; a short text that
  // can't be decrypted would end the session.
  await link.handle({ t: 'friend-remote-from-host', sessionId: 's', payload: 'A'.repeat(262_145) })
  await clock.advance(2000)
  expect(link.isCurrent('s')).toBe(true)
  await state({ expiresAt: clock.now() + 1000, updatedAt: 6 })
  await clock.advance(1000)
  expect(link.isCurrent('s')).toBe(false)
})

test('a session that was over before anybody connected stays so', async () => {
  // A pending record must leave no trace; treated like other records that aren't agreed, it would
  // bar the id before anybody had accepted.
  await state({ state: 'pending' })
  await state({ state: 'expired' })
  expect(await link.command('s', method)).toEqual(refused)
  // The id was barred without ever being linked, so not even a bind frame goes out.
  expect(sent).toEqual([])
  expect(await link.handle({ t: 'im' })).toBe(false)
})

test('without the relay a command fails at once', async () => {
  const send = vi.fn(() => {
    throw new Error('远程协助连接已断开')
  })
  link = new FriendRemoteLink({ send, onEnd: () => {} }, clock)
  // The error thrown by `send` closes the session inside `bind`, and `command` turns it into the
  // usual answer instead of rejecting.
  expect(await link.command('s', method)).toEqual(refused)
})
