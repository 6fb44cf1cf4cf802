/*
 * Plays the phone's part against a running sandbox: a ticket is fetched over HTTP, spent on a
 * socket, and the test then sends JSON messages and binary sound and looks at what comes back. The
 * tests share one sandbox, while each opens a phone and a socket of its own through open().
 * Refusals are checked from both sides, as the error that the phone hears and as the fault that
 * the sandbox notes.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { type Sandbox, startSandbox } from '../../server.ts'
import { TestPhone } from '../../testPhone.ts'
import { soundOf } from '../calls/sound.ts'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox({ speed: 20 })
})
afterAll(() => sandbox.close())

/**
 * Samples per second. With 16 bits each, a second is 32,000 bytes, so the pieces of 6400 bytes
 * below are 200 ms long.
 */
const rate = 16_000
const start = { t: 'start', source: 'zh', target: 'en', mode: 's2s' }

/** A phone that is being interpreted. */
async function open() {
  const phone = await TestPhone.connect(sandbox)
  const { ticket } = (await phone.ask('POST', '/v1/voice/interpretation/ticket')).body
  const address = `${sandbox.url.replace('http', 'ws')}/v1/voice/interpretation?ticket=${ticket}`
  const socket = new WebSocket(address)
  const heard: Record<string, unknown>[] = []
  let soundBytes = 0
  socket.on('message', (data: Buffer, isBinary) => {
    if (isBinary) soundBytes += data.length
    else heard.push(JSON.parse(String(data)))
  })
  // Polls until the matcher holds. It finds the first message of a type, so a second one of the
  // same type is never looked at.
  const next = (type: string) => expect.poll(() => heard.find(({ t }) => t === type))
  await next('configure').toMatchObject({ publicVoices: [expect.any(String), expect.any(String)] })
  return {
    phone,
    address,
    heard,
    next,
    say: (message: object) => socket.send(message instanceof Buffer ? message : JSON.stringify(message)),
    soundBytes: () => soundBytes,
    faults: () => sandbox.faults(phone.account).map(({ what }) => what),
  }
}

test('words are heard, written down, translated, spoken and paid', async () => {
  const { phone, say, next, heard, soundBytes, faults } = await open()
  say(start)
  await next('ready').toBeDefined()
  // The factor is applied before the value becomes an integer; without it, fractions would be cut
  // to 0. A sample of 1 becomes 32,767, the most that 16 bits hold.
  const samples = Int16Array.from(soundOf('很高', 205, 1, rate), (sample) => sample * 32_767)
  const sound = Buffer.from(samples.buffer)
  for (let at = 0; at < sound.length; at += 6400) say(sound.subarray(at, at + 6400))
  say({ t: 'end' })
  await next('ended').toEqual({ t: 'ended', credits: 4 })
  // Both texts are the first entries of the phrasebook, for zh and en, and must change with it.
  expect(heard.filter(({ event }) => event === 652 || event === 655)).toMatchObject([
    { text: '很高兴你们能来，先坐，咖啡马上好。' },
    { text: 'Glad you could come. Have a seat, coffee is on its way.' },
  ])
  expect(soundBytes()).toBeGreaterThan(rate)
  expect(faults()).toEqual([])
  phone.close()
})

test.each<[string, object[], string]>([
  ['a direction that isn’t offered', [{ ...start, target: 'xx' }], 'zh to xx is not offered'],
  [
    'a voice for a language that it doesn’t speak',
    [{ ...start, target: 'ja', speakerId: 'x' }],
    "can't speak",
  ],
  ['a field too many', [{ ...start, why: 1 }], 'unknown field why'],
  ['sound before anybody listens', [start, Buffer.alloc(640)], 'before ready'],
  ['an end before the start', [{ t: 'end' }], 'out of turn'],
])('%s is refused, and noted', async (_, messages, what) => {
  const { phone, say, next, faults } = await open()
  // Nothing waits for an answer in between, which is how the sound gets there before the session
  // is ready.
  for (const message of messages) say(message)
  await next('error').toBeDefined()
  expect(faults()).toEqual([expect.stringContaining(what)])
  phone.close()
})

test('sound comes no faster than anybody speaks, and a ticket is good once', async () => {
  const { phone, address, say, next, faults } = await open()
  say(start)
  await next('ready').toBeDefined()
  // Twenty seconds of sound at once.
  for (let frame = 0; frame < 100; frame++) say(Buffer.alloc(6400))
  await next('error').toBeDefined()
  const again = new WebSocket(address)
  // The fault is noted before the socket is closed, so after this wait it can be checked.
  await new Promise((resolve) => again.on('close', resolve))
  expect(faults()).toEqual(['sound came faster than anybody speaks', 'a ticket that is used up'])
  phone.close()
})
