/*
 * Checks reading aloud in three layers: ReadAloud with a player that speaks until told to end,
 * OneVoice with windows that share one set of test locks, and SpeechClips with a stubbed fetch.
 * Player and reader are built anew before each test, while the account and the fallback mock are
 * shared. Time moves only when a test advances it, and settled lets pending promises run before
 * the next check.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { takeMicrophone } from '#media/audio/microphone/openMicrophone.ts'
import { claimAudioPlayer } from '#media/audio/player/currentAudio.ts'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { TestLocks } from '#platform/testLocks.ts'
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { autoReadFlag, imAutoReadFlag } from '#shared/voice/readAloud.ts'
import { OneVoice } from './OneVoice.ts'
import { ReadAloud } from './ReadAloud.ts'
import type { Reading, SpeechPlayer } from './SpeechPlayer.ts'
import { SpeechClips } from './speechClips.ts'

/** Speaks until a test says otherwise. */
class FakePlayer implements SpeechPlayer {
  reading: Reading | undefined
  end: (error?: Error) => void = () => {}
  setRate = vi.fn()

  speak(reading: Reading) {
    this.reading = reading
    return new Promise<void>((resolve, reject) => {
      // Resolves rather than rejects, as SpeechPlayer asks: an abort is a normal end.
      reading.signal.addEventListener('abort', () => resolve())
      this.end = (error) => (error ? reject(error) : resolve())
    })
  }
}

let player: FakePlayer
let reader: ReadAloud
const account = {
  httpAuth: () => ({ base: 'https://relay.example.org', token: 't' }),
  ttsVoice: undefined,
  ttsPlaybackRate: 1.3,
  synthesizeSpeech: async () => '',
  changes: { subscribe: () => () => {} },
}

beforeEach(() => {
  player = new FakePlayer()
  reader = new ReadAloud({ player, limits: [160, 80] })
  reader.bind(account)
  // With consent given, read reaches the player without waiting, so the tests can use
  // player.reading right after an unawaited call.
  agreeToAi()
})

const current = () => reader.snapshot().current

test('a second press ends the read, another text takes its place', async () => {
  const first = reader.read('**你好**')
  player.reading!.onState('playing')
  expect(current()).toMatchObject({ text: '**你好**', state: 'playing' })
  // Both spellings clean up to the same key, so this counts as a second press. It aborts the first
  // read, which then resolves too.
  await reader.read('你好')
  await first
  expect(current()).toBeUndefined()

  void reader.read('一')
  const { signal } = player.reading!
  void reader.read('二')
  expect([signal.aborted, current()?.text]).toEqual([true, '二'])
  // By now end belongs to the read of the second text; the first promise was settled by its abort.
  player.end()
  await settled()
  expect(current()).toBeUndefined()
})

test('a failure is told, unless the read was over already', async () => {
  const read = reader.read('一')
  player.end(new Error('broken'))
  await expect(read).rejects.toThrow('broken')
  expect(current()).toBeUndefined()
  const stopped = reader.read('一')
  reader.stop()
  // The stop has already settled the fake's promise, so this error changes nothing and the read
  // resolves.
  player.end(new Error('broken'))
  await stopped
  // Nothing speakable is left of this text, so the player isn't called. If it were, this await
  // would never settle.
  await reader.read('👍')
  expect(current()).toBeUndefined()
})

test('any other sound in the app ends the read', () => {
  void reader.read('一')
  claimAudioPlayer({ pause: () => {} })
  expect(player.reading!.signal.aborted).toBe(true)
})

test('new replies are read to those who want it, new messages only into silence', async () => {
  expect(reader.readNew('一', 'ai')).toBeUndefined()
  vi.spyOn(autoReadFlag, 'get').mockReturnValue(true)
  vi.spyOn(imAutoReadFlag, 'get').mockReturnValue(true)
  // Keeps the listener that readNew registers, so that the test can play the part of the switch.
  // It assigns a variable declared further down, so nothing may subscribe to this flag before that
  // declaration has run.
  vi.spyOn(autoReadFlag, 'subscribe').mockImplementation((listener) => {
    switchOff = () => listener(false)
    return () => {}
  })
  vi.spyOn(imAutoReadFlag, 'subscribe').mockReturnValue(() => {})
  let switchOff = () => {}
  const message = reader.readNew('一', 'im')!
  expect(reader.readNew('二', 'im')).toBeUndefined()
  const reply = reader.readNew('三', 'ai')!
  // The reply took the place of the message, whose done therefore says false. The same reply again
  // is refused, because its key is already being read.
  expect([reader.readNew('三', 'ai'), await message.done]).toEqual([undefined, false])
  switchOff()
  expect([await reply.done, current()]).toEqual([false, undefined])
  const whole = reader.readNew('四', 'im')!
  player.end()
  expect(await whole.done).toBe(true)

  const giveBack = takeMicrophone()
  expect(reader.readNew('五', 'ai')).toBeUndefined()
  giveBack()
  const endQuiet = reader.keepQuiet()
  expect(reader.readNew('五', 'ai')).toBeUndefined()
  endQuiet()
  expect(reader.readNew('五', 'ai')).toBeDefined()
})

const request = (text = '你好', voice?: string) => ({
  base: 'https://relay.example.org',
  token: 't',
  text,
  voice,
  signal: new AbortController().signal,
})
/**
 * The fallback for a relay that can't stream. Its calls add up across tests, so a test placed
 * earlier that reaches it would upset the count checked below.
 */
const whole = vi.fn(async () => 'blob:whole')

test('of several windows the one in sight reads new replies, until it has nothing more to read', async () => {
  const clock = new ManualClock()
  const browser = new TestLocks()
  const said: string[] = []
  const ends: (() => void)[] = []
  const open = (name: string, isHidden: boolean) => {
    const voice = new OneVoice(() => isHidden, browser.open(), clock)
    const begin = (text: string) => () => {
      said.push(`${name} ${text}`)
      return { done: new Promise<boolean>((resolve) => ends.push(() => resolve(true))), stop: () => {} }
    }
    return (text: string) => void voice.read(begin(text))
  }
  // The hidden window is asked first but waits 300 ms before it tries the lock, so the shown one
  // gets it.
  const windows = [open('hidden', true), open('shown', false)]
  for (const text of ['one', 'two']) {
    for (const read of windows) read(text)
    await clock.advance(300)
  }
  expect(said).toEqual(['shown one', 'shown two'])
  // A copy, because the last round makes the hidden window read and adds another end to the list.
  // The first end doesn't free the lock, since the second text is still being read; only the
  // second end does.
  for (const [at, end] of [...ends].entries()) {
    expect(said).toHaveLength(2)
    end()
    await settled()
    windows[0]!(`after ${at}`)
    await clock.advance(300)
  }
  expect(said).toEqual(['shown one', 'shown two', 'hidden after 1'])

  ends.at(-1)!()
  await settled()
  // A further window holds the same lock, so the shown one finds it taken and drops its text
  // instead of saying it later.
  const speakAgain = new OneVoice(() => false, browser.open(), clock).keepSilent()
  windows[1]!('beside the interpreter')
  await settled()
  speakAgain()
  await settled()
  windows[1]!('four')
  await settled()
  expect(said.slice(3)).toEqual(['shown four'])
})

test('speech is asked for once for each voice; an older relay is asked in the old way from then on', async () => {
  let reply = () => new Response('mp3')
  const fetch = vi.fn(async () => reply())
  const clips = new SpeechClips({ clock: new ManualClock(), fetch, canStream: false })
  await clips.fetch(request(), whole)
  await clips.fetch(request(), whole)
  await clips.fetch(request('你好', 'warm'), whole)
  expect(fetch).toHaveBeenCalledTimes(2)
  clips.forget()
  // The clips were forgotten first; otherwise the kept speech would answer and the 404 would never
  // be seen.
  reply = () => new Response(null, { status: 404 })
  await clips.fetch(request(), whole)
  await clips.fetch(request(), whole)
  // Two voices made two requests and the 404 is the third. The last fetch goes straight to the
  // fallback, which makes two calls there.
  expect([fetch.mock.calls.length, whole.mock.calls.length]).toEqual([3, 2])
})

test.each([
  [401, {}, '官方账号登录已过期,请重新登录'],
  [402, { error: { message: 'Top up' } }, 'Top up'],
  [500, {}, '语音合成失败(HTTP 500)'],
])('status %i with %j says %s', async (status, body, text) => {
  const fetch = async () => Response.json(body, { status })
  const clips = new SpeechClips({ clock: new ManualClock(), fetch, canStream: false })
  await expect(clips.fetch(request(), whole)).rejects.toThrow(text)
})

test('a full buffer is tried again once a second, and no more once the reading has ended', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('URL', { createObjectURL: () => 'blob:speech', revokeObjectURL: () => {} })
  const append = vi.fn(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })
  const buffer = Object.assign(new EventTarget(), {
    appendBuffer: append,
    // The event comes a microtask later, so a listener added just after remove still hears it.
    remove: () => void Promise.resolve().then(() => buffer.dispatchEvent(new Event('updateend'))),
  })
  let source = new EventTarget()
  class FakeSource extends EventTarget {
    readyState = 'open'
    addSourceBuffer = () => buffer
    constructor() {
      super()
      // Hands the instance to the test, which has to send sourceopen itself.
      source = this
    }
  }
  vi.stubGlobal('MediaSource', FakeSource)
  const fetch = async () => new Response('mp3')
  const clips = new SpeechClips({ clock: new ManualClock(), fetch, canStream: true })
  const clip = await clips.fetch(request(), whole)
  const unload = clip.load({ currentTime: 60 } as HTMLAudioElement)
  source.dispatchEvent(new Event('sourceopen'))
  await vi.advanceTimersByTimeAsync(3500)
  // Tries at 0, 1, 2 and 3 seconds make four within 3.5 seconds.
  expect(append).toHaveBeenCalledTimes(4)
  unload()
  await vi.advanceTimersByTimeAsync(3500)
  expect(append).toHaveBeenCalledTimes(4)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a long reply may take its time, but not fall silent', async () => {
  const clock = new ManualClock()
  let source!: ReadableStreamDefaultController<Uint8Array>
  const fetch: typeof globalThis.fetch = async (_, { signal } = {}) => {
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        source = controller
        // A real body breaks off when its request is aborted; without this the pending read would
        // hang and no failure would show.
        signal!.addEventListener('abort', () => controller.error(signal!.reason))
      },
    })
    return new Response(body)
  }
  const clips = new SpeechClips({ clock, fetch, canStream: true })
  const clip = clips.fetch(request(), whole)
  await clock.advance(100_000)
  // This piece starts the 120-second limit afresh. The clip is still sound 100 seconds later, 200
  // in all, and fails after 20 more.
  source.enqueue(Uint8Array.of(1))
  const { failure } = await clip
  await clock.advance(100_000)
  expect(failure?.()).toBeUndefined()
  await clock.advance(20_000)
  expect(failure?.()).toEqual(new Error('语音合成超时'))
})
