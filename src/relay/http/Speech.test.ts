/*
 * Tests speech and the plain relay reads against one fake relay. The reply function decides what
 * the next request gets, auth can be set to null to sign out, and command stands for the computer
 * that keeps voice and speed. Time comes from a manual clock, so limits pass without waiting. The
 * store is made once for each test, which lets begin restart the app on what was kept.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { ReadingChoice } from './ReadingChoice.ts'
import { RelayReads } from './RelayReads.ts'
import { Speech } from './Speech.ts'

/**
 * A function, because a Response body can be read once and several tests make more than one
 * request.
 */
let reply: () => Response
const request = vi.fn(async (_url: string | URL | Request, _options?: RequestInit) => reply())
const revoked: string[] = []
const command = vi.fn(async (): Promise<unknown> => undefined)
const setTtsPlaybackRate = vi.fn()
let auth: { base: string; token: string } | null
let speech: Speech
/** A new start of the app. */
let begin: (account?: string) => void
let reads: RelayReads
let clock: ManualClock

beforeEach(() => {
  vi.clearAllMocks()
  revoked.length = 0
  reply = () => Response.json({ audio: 'AAEC' })
  auth = { base: 'https://relay.example.org', token: 'token' }
  clock = new ManualClock()
  let made = 0
  const playableUrl = {
    // The address spells out type, byte count and a running number, so a test can tell from it
    // which audio was made and in what order.
    create: (bytes: Uint8Array, type: string) => `${type}:${bytes.length}:${++made}`,
    revoke: (url: string) => void revoked.push(url),
  }
  const link = { httpAuth: () => auth, changed: () => {}, command }
  const store = memoryKeyValue()
  // Builds a new choice and a new Speech on the same store: the speech cache is lost as in a
  // restart, while the kept voice and speed come back.
  begin = (account = 'li') => {
    const reading = new ReadingChoice(store)
    reading.follow(account)
    speech = new Speech(link, { clock, fetch: request, playableUrl, reading, setTtsPlaybackRate })
  }
  begin()
  reads = new RelayReads(link, { clock, fetch: request })
})

const sent = () => JSON.parse(String(request.mock.calls.at(-1)?.[1]?.body))

// The second call comes from the cache. A new voice makes another cache key and so another
// request; with the default voice the body has no voice field at all.
test('a text is spoken once in each voice', async () => {
  const url = await speech.synthesizeSpeech('Hello')
  expect(url).toBe('audio/mpeg:3:1')
  expect(sent()).toEqual({ text: 'Hello', format: 'mp3' })
  expect(await speech.synthesizeSpeech('Hello')).toBe(url)
  speech.setTts({ ttsVoice: 'warm' })
  await speech.synthesizeSpeech('Hello')
  expect(sent()).toEqual({ text: 'Hello', voice: 'warm', format: 'mp3' })
})

// Both calls look in the cache before either has an answer, so both may ask the relay. The later
// one finds the address that the earlier one stored and returns that.
test('of two requests for the same speech only one address is made', async () => {
  const [first, second] = await Promise.all([
    speech.synthesizeSpeech('Hello'),
    speech.synthesizeSpeech('Hello'),
  ])
  expect(second).toBe(first)
})

// Text 21 pushes out text 1, whose address is revoked. Text 2 is still cached, so the count stays
// at 21, and asking for text 1 again makes request 22.
test('the oldest of more than 20 texts is forgotten', async () => {
  for (let n = 1; n <= 21; n++) await speech.synthesizeSpeech(`${n}`)
  expect(revoked).toEqual(['audio/mpeg:3:1'])
  await speech.synthesizeSpeech('2')
  expect(request).toHaveBeenCalledTimes(21)
  await speech.synthesizeSpeech('1')
  expect(request).toHaveBeenCalledTimes(22)
})

// For 401 and 501 the fixed text wins over the relay's own; for 402 and 500 the relay's text comes
// first. A success without audio is an error too.
test.each([
  [401, { error: 'x' }, '官方账号登录已过期,请重新登录'],
  [402, { error: { message: 'Top up' } }, 'Top up'],
  [402, {}, '积分不足,请充值后再试'],
  [501, { message: 'x' }, '服务端未配置语音合成'],
  [500, { message: 'Broken' }, 'Broken'],
  [500, '', '语音合成失败(HTTP 500)'],
  [200, {}, '语音合成返回为空'],
])('status %i with %j says %s', async (status, body, text) => {
  reply = () => Response.json(body, { status })
  await expect(speech.synthesizeSpeech('Hello')).rejects.toThrow(text)
})

// Speed 2 isn't offered, so the second command still carries 1.3 and the player isn't told again.
// An empty voice goes out as null.
test('voice and speed are saved on the computer; a speed that is not offered is not taken', () => {
  speech.setTts({ ttsVoice: 'warm', ttsPlaybackRate: 1.3 })
  speech.setTts({ ttsVoice: '', ttsPlaybackRate: 2 })
  expect(command.mock.calls).toEqual([
    ['config.setTts', { ttsVoice: 'warm', ttsPlaybackRate: 1.3 }],
    ['config.setTts', { ttsVoice: null, ttsPlaybackRate: 1.3 }],
  ])
  expect(setTtsPlaybackRate.mock.calls).toEqual([[1.3]])
})

// The failed command leaves the choice unsent in the store. The other account starts with the
// defaults, and the first gets warm and 1.3 back. Of two hear calls in a row just the first sends,
// hence two commands with the failed one. Once that send succeeds, hear takes the computer's
// values again.
test('what no computer has taken outlives the app, and goes to the next one; then the computer decides again', async () => {
  command.mockRejectedValueOnce(new Error('no computer'))
  speech.setTts({ ttsVoice: 'warm', ttsPlaybackRate: 1.3 })
  await settled()
  begin('wang')
  expect([speech.ttsVoice, speech.ttsPlaybackRate]).toEqual([undefined, 1.15])
  begin()
  expect([speech.ttsVoice, speech.ttsPlaybackRate]).toEqual(['warm', 1.3])
  speech.hear({ ttsVoice: 'cold', ttsPlaybackRate: 1 })
  speech.hear({ ttsVoice: 'cold', ttsPlaybackRate: 1 })
  expect(command).toHaveBeenCalledTimes(2)
  await settled()
  expect(speech.ttsVoice).toBe('warm')
  speech.hear({ ttsVoice: 'cold', ttsPlaybackRate: 1 })
  expect([speech.ttsVoice, speech.ttsPlaybackRate]).toEqual(['cold', 1])
})

// The list may come as a bare array; entries without both id and name are left out. Without a
// sign-in the voices are an empty list, but speaking is an error.
test('the voices of the relay', async () => {
  reply = () => Response.json([{ id: 'a', name: 'A', recommended: true }, { id: 'b' }, null])
  expect(await speech.listSpeechVoices()).toEqual([{ id: 'a', name: 'A', recommended: true }])
  reply = () => new Response(null, { status: 503 })
  await expect(speech.listSpeechVoices()).rejects.toThrow('音色目录拉取失败(HTTP 503)')
  auth = null
  expect(await speech.listSpeechVoices()).toEqual([])
  await expect(speech.synthesizeSpeech('x')).rejects.toThrow('尚未连接')
})

// In turn: a download path moves to the relay and loses its query, another path stays, and a
// relative link can't be parsed and stays.
test.each([
  ['https://far.example.org/download/app.apk?x=1', 'https://relay.example.org/download/app.apk'],
  ['https://far.example.org/app.apk', 'https://far.example.org/app.apk'],
  ['/download/app.apk', '/download/app.apk'],
])('the update at %s is fetched from %s', async (url, moved) => {
  reply = () => Response.json({ version: '2.0.0', url })
  expect(await reads.checkAppUpdate()).toEqual({ version: '2.0.0', url: moved })
})

test('skills are downloaded from the relay in use', async () => {
  const skills = ['skill/a?v=2', 'skill/a/b'].map((path) => ({
    url: `https://far.example.org/download/${path}`,
  }))
  reply = () => Response.json({ skills })
  expect(await reads.fetchSkillStore()).toEqual([
    { url: 'https://relay.example.org/download/skill/a?v=2' },
    skills[1],
  ])
})

// Covers a body that isn't JSON, a fetch that throws, and no sign-in; the usage report in between
// shows that a well-formed reply does get through.
test('what can not be read is nothing', async () => {
  const all = () =>
    Promise.all([
      reads.fetchUsage(),
      reads.checkAppUpdate(),
      reads.fetchAppVersions(),
      reads.fetchSkillStore(),
    ])
  const nothing = [null, null, null, []]
  reply = () => new Response('<html>')
  expect(await all()).toEqual(nothing)
  reply = () => {
    throw new TypeError('fetch failed')
  }
  expect(await all()).toEqual(nothing)
  const totals = { credits: 1, tokens: 2 }
  reply = () => Response.json({ today: totals, week: totals, month: totals })
  expect(await reads.fetchUsage({ daily: true })).toEqual({ today: totals, week: totals, month: totals })
  expect(request.mock.lastCall?.[0]).toBe('https://relay.example.org/account/usage?daily=1&year=current')
  auth = null
  expect(await all()).toEqual(nothing)
})

// The request rejects when its signal aborts, which happens once the manual clock reaches the 15
// second limit. The clock may move only after fetch was called, since the read waits for a task
// first.
test('a relay that never answers is given up', async () => {
  request.mockImplementationOnce(
    (_, { signal } = {}) =>
      new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
  const reading = reads.fetchAppVersions()
  await vi.waitFor(() => expect(request).toHaveBeenCalled())
  await clock.advance(15_000)
  expect(await reading).toBeNull()
})
