/*
 * Drives a whole session by hand, with the service, the microphone, the output and the clock all
 * played by the test. speak() starts a session and, unless told otherwise, brings it to the point
 * where the service listens. Tests then let sound in, let go, send service messages or move the
 * clock, and compare what the service heard, what was played and what the listener was told.
 * Messages are delivered synchronously, but steps that wait on promises need settled() before
 * their effects show.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { InterpretationStaleError } from './failures.ts'
import {
  type InterpretationConfiguration,
  InterpretationSession,
  type InterpreterMicrophone,
} from './InterpretationSession.ts'
import { pcmBytesPerMs } from './pcm.ts'

const soundOf = (ms: number) => new Uint8Array(ms * pcmBytesPerMs)
const lengthOf = (pieces: readonly Uint8Array[]) =>
  pieces.reduce((total, { length }) => total + length, 0) / pcmBytesPerMs

/** The service's end of the line. */
class Service extends EventTarget {
  readonly messages: Record<string, unknown>[] = []
  readonly heard: Uint8Array[] = []
  /**
   * Stays below the sender's limit for unsent bytes, so only the pace of speech holds sound back.
   */
  bufferedAmount = 0
  binaryType = ''
  close = () => {}

  send(data: string | Uint8Array) {
    // Text is a control message and bytes are sound, so the two can be checked apart.
    if (typeof data === 'string') this.messages.push(JSON.parse(data))
    else this.heard.push(data)
  }

  say = (message: object | Uint8Array) => {
    // The session recognises sound by its ArrayBuffer. Taking the whole buffer is right only for
    // arrays that fill theirs, as those from soundOf do.
    const data = message instanceof Uint8Array ? message.buffer : JSON.stringify(message)
    this.dispatchEvent(new MessageEvent('message', { data }))
  }

  hangUp = () => this.dispatchEvent(new Event('close'))
}

interface Setup {
  /**
   * The extra t lets a test try to overwrite the type of the start message through the
   * configuration.
   */
  pair?: Partial<InterpretationConfiguration> & { t?: string }
  halfDuplex?: boolean
  /** Until then the service doesn't listen. */
  isReady?: boolean
  /**
   * A promise keeps the microphone from coming on until the test resolves it.
   */
  microphone?: Partial<InterpreterMicrophone> | Promise<InterpreterMicrophone>
}

/** Somebody who is being interpreted, in a time that stands still until a test moves it. */
async function speak({ pair, halfDuplex = false, isReady = true, microphone }: Setup = {}) {
  const clock = new ManualClock()
  const service = new Service()
  const [life, release] = [new AbortController(), new AbortController()]
  const told: string[] = []
  const played: Uint8Array[] = []
  // An object, so that a test can change the value after speak() has returned.
  const owner = { isCurrent: true }
  let playedUntil = 0
  let hear = (_: string) => {}
  const tell = (name: string) => () => void told.push(name)
  const failed = vi.fn()
  const line = vi.fn()
  const session = new InterpretationSession(
    { source: 'zh', target: 'en', ...pair },
    { signal: life.signal, release: release.signal, halfDuplex },
    {
      line,
      failed,
      audio: ({ size }) => told.push(`audio ${size}`),
      receipt: (credits) => told.push(`receipt ${credits}`),
      settled: tell('settled'),
      unconfirmed: tell('unconfirmed'),
      cancelled: tell('cancelled'),
    },
    {
      clock,
      isCurrent: () => owner.isCurrent,
      startMicrophone: async (onFrame) => {
        hear = onFrame
        return { stop: () => {}, ...(await microphone) }
      },
      openOutput: () => ({
        get remainingMs() {
          return Math.max(0, playedUntil - clock.now())
        },
        push(pcm) {
          played.push(pcm)
          // New sound follows what still plays, or begins now if all is quiet: 500 ms pushed at 0
          // and 300 ms at 200 end at 800.
          playedUntil = Math.max(playedUntil, clock.now()) + pcm.length / pcmBytesPerMs
        },
        resume: async () => {},
        close: () => {},
      }),
      fetchAddress: async () => 'wss://relay.example.org/',
      connect: () => service as unknown as WebSocket,
    },
  )
  // A failed start becomes a value, so tests that don't look at it leave no unhandled rejection.
  // It isn't awaited here, since it resolves only once the service is ready.
  const start = session.start().then(
    () => undefined,
    (error: Error) => error,
  )
  // Lets the start run as far as the connection. Before that nobody listens to the service, and
  // its messages would be lost.
  await settled()
  const says = (ms: number) => hear(bytesToBase64(soundOf(ms)))
  const beReady = async () => {
    // This has to come first: the session answers it with its start message, while ready opens the
    // sender.
    service.say({ t: 'configure', publicVoices: ['vivi'], captionPairs: [{ source: 'zh', target: 'en' }] })
    service.say({ t: 'ready' })
    await settled()
  }
  if (isReady) await beReady()
  const letGo = async () => {
    release.abort()
    await settled()
  }
  return { clock, service, told, played, owner, failed, line, start, says, beReady, letGo, life }
}

test('what was said before the service listens is sent at the pace of speech, then its end', async () => {
  const { clock, service, says, beReady, letGo } = await speak({ isReady: false, pair: { t: 'end' } })
  says(3000)
  await letGo()
  await beReady()
  expect(service.messages).toEqual([{ t: 'start', source: 'zh', target: 'en', mode: 's2s' }])
  // Sound goes out in slices of 200 ms, with a head start of 500 ms. Two slices fit at once, a
  // third would make 600. After 1000 ms 1500 are allowed, which is seven slices, or 1400.
  expect(lengthOf(service.heard)).toBe(400)
  await clock.advance(1000)
  expect(lengthOf(service.heard)).toBe(1400)
  await clock.advance(1600)
  expect(lengthOf(service.heard)).toBe(3000)
  expect(service.messages.at(-1)).toEqual({ t: 'end' })
})

test('whoever lets go before a word has paid nothing', async () => {
  const { told, letGo, start } = await speak({ isReady: false })
  await letGo()
  expect(told).toEqual(['cancelled'])
  // Letting go closes the session before its start is done, so the start rejects with the default
  // reason of closing.
  await expect(start).resolves.toMatchObject({ name: 'AbortError' })
})

test('the last syllable, which comes after the speaker has let go, is sent too', async () => {
  let drained = () => {}
  const stopAndDrain = () =>
    new Promise<void>((resolve) => {
      drained = resolve
    })
  const { service, says, letGo } = await speak({ microphone: { stopAndDrain } })
  says(200)
  await letGo()
  says(60)
  // The end must wait for the drain, or the last 60 ms would come after it.
  expect(service.messages).not.toContainEqual({ t: 'end' })
  drained()
  await settled()
  // Both pieces fit into the head start of 500 ms, so the clock needn't move.
  expect(lengthOf(service.heard)).toBe(260)
  expect(service.messages.at(-1)).toEqual({ t: 'end' })
})

test('a microphone that comes on when the speaker has gone is off again', async () => {
  let open = (_: InterpreterMicrophone) => {}
  const microphone = new Promise<InterpreterMicrophone>((resolve) => {
    open = resolve
  })
  const { letGo } = await speak({ isReady: false, microphone })
  await letGo()
  const stop = vi.fn()
  open({ stop })
  await settled()
  // Closing found no microphone to stop, so the one call comes from the late opening itself.
  expect(stop).toHaveBeenCalledOnce()
})

test('sentences and their translations find each other', async () => {
  const { service, line } = await speak()
  const events = [
    [651, '很高'],
    [652, '很高兴'],
    [653, 'Glad'],
    [652, ''],
    [651, '三家'],
    [655, 'Glad to'],
    [655, ''],
    [655, 'Three'],
    [999, 'x'],
  ]
  for (const [event, text] of events) service.say({ t: 'subtitle', event, text })
  // Nine events make seven lines: the first empty text and the unknown event tell the listener
  // nothing. Number 1 still goes to a sentence without words, and the second empty text finishes
  // it, so that 'Three' lands on 2.
  expect(line.mock.calls.flat()).toEqual([
    { id: '0', original: '很高' },
    { id: '0', original: '很高兴' },
    { id: '0', translation: 'Glad', final: false },
    { id: '2', original: '三家' },
    { id: '0', translation: 'Glad to', final: true },
    { id: '1', final: true },
    { id: '2', translation: 'Three', final: true },
  ])
})

test('a translation plays while somebody speaks, or once they have let go', async () => {
  const live = await speak()
  live.service.say(soundOf(500))
  expect(lengthOf(live.played)).toBe(500)

  const { clock, service, played, told, says, letGo } = await speak({ halfDuplex: true })
  says(400)
  service.say(soundOf(500))
  expect(played).toEqual([])
  await letGo()
  expect(lengthOf(played)).toBe(500)
  service.say({ t: 'ended', credits: 4 })
  // The clip is a header of 44 bytes and 500 × 32 bytes of sound, 16044 in all. Settled is still
  // missing because 500 ms have yet to play.
  expect(told).toEqual(['receipt 4', `audio ${44 + 500 * pcmBytesPerMs}`])
  await clock.advance(500)
  expect(told.at(-1)).toBe('settled')
})

test('after a long speech all of the translation is heard', async () => {
  const { clock, service, played, told, failed, letGo } = await speak({ halfDuplex: true })
  for (let second = 0; second < 58; second++) service.say(soundOf(1000))
  await letGo()
  // On release the output takes 31 of the 58 seconds and 27 stay held. These 12 make it 39, more
  // than the 30 that may wait, but the 27 had to wait for the speaker and don't count.
  for (let second = 0; second < 12; second++) service.say(soundOf(1000))
  service.say({ t: 'ended', credits: 4 })
  // At the end 31 seconds are in the output and 39 are held, so the session settles after 70.
  await clock.advance(69_000)
  expect(told).not.toContain('settled')
  await clock.advance(1000)
  expect(told).toContain('settled')
  expect(lengthOf(played)).toBe(70_000)
  expect(failed).not.toHaveBeenCalled()
})

type Speaker = Awaited<ReturnType<typeof speak>>

// In every row 200 ms have been sent and the speaker has let go. That is why a broken line, or 15
// seconds without an answer to the end, leaves the cost unknown instead of failing.
test.each<[string, string, (speaker: Speaker) => unknown]>([
  ['a line that breaks after the words were sent', 'unconfirmed', ({ service }) => service.hangUp()],
  ['a service that never answers the end', 'unconfirmed', ({ clock }) => clock.advance(15_000)],
  ['a service that says so', 'cancelled', ({ service }) => service.say({ t: 'cancelled' })],
  [
    'one that has lost count',
    'unconfirmed',
    ({ service }) => service.say({ t: 'error', code: 'missing_provider_usage' }),
  ],
])('%s: %s', async (_, outcome, happen) => {
  const speaker = await speak()
  speaker.says(200)
  await speaker.letGo()
  await happen(speaker)
  expect(speaker.told).toEqual([outcome])
  // Closing must also stop the time limit and the regular check of the sign-in.
  expect(speaker.clock.pending).toBe(0)
})

// Here the speaker hasn't let go, so a broken line is a failure. The 16 seconds exceed the 15 that
// may wait and are refused whole, even though the line is open.
test.each<[string, string, (speaker: Speaker) => unknown]>([
  ['a line that breaks while somebody speaks', '连接已中断，请重试。', ({ service }) => service.hangUp()],
  ['a bill that is none', '连接已中断，请重试。', ({ service }) => service.say({ t: 'ended', credits: -1 })],
  ['a microphone that nobody listens to', '音频等待过久，请重试。', ({ says }) => says(16_000)],
  ['the service’s own words', '余额不足', ({ service }) => service.say({ t: 'error', message: '余额不足' })],
  [
    'captions without a voice',
    '未收到译文语音，请重试。',
    ({ service }) => {
      service.say({ t: 'subtitle', event: 655, text: 'Hi' })
      service.say({ t: 'ended', credits: 4 })
    },
  ],
])('%s ends it: %s', async (_, message, happen) => {
  // Only the last row needs this: missing sound is an error just when the translation was to be
  // heard after the speaker.
  const speaker = await speak({ halfDuplex: true })
  await happen(speaker)
  expect(speaker.failed.mock.calls).toMatchObject([[{ message }]])
  expect(speaker.clock.pending).toBe(0)
})

test('it ends within half a second when somebody else has signed in', async () => {
  const { clock, owner, failed } = await speak()
  await clock.advance(5000)
  owner.isCurrent = false
  // The sign-in is checked every 500 ms, so a change at 5000 is noticed at 5500.
  await clock.advance(500)
  expect(failed.mock.calls).toEqual([[expect.any(InterpretationStaleError)]])
})

test.each<[string, Setup['pair'], string]>([
  ['a voice', { speakerId: 'gone' }, '此节点未开通所选音色。'],
  ['captions', { source: 'ja', mode: 's2t' }, '当前节点不支持此字幕方向。'],
])('%s that the service has no more fails the start', async (_, pair, message) => {
  const { service, start } = await speak({ pair })
  await expect(start).resolves.toMatchObject({ message })
  // The choice is checked before the start message is sent, so the service never hears of the
  // session. The error reaches the caller through start(), not the listener.
  expect(service.messages).toEqual([])
})
