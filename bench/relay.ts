/*
 * Runs controllers against scripted sockets within one process and takes two measurements. For the
 * first, the same sealed notices are decrypted once with Web Crypto alone and once by way of the
 * controller, and the ratio is judged. For the second, another controller encrypts 8 MiB for a
 * socket that just counts bytes, while a loop watches how long the process gets no turn.
 */
import { performance } from 'node:perf_hooks'
import { Controller } from '#relay/controller.ts'
import { computer, ScriptedRelay, ScriptedSocket } from '#relay/scriptedRelay.ts'

/**
 * What the encrypted channel adds to what decryption costs anyway, and whether a large file leaves the page
 * responsive while it is encrypted.
 */
const notices = 10_000
const rounds = 9
const allowedFactor = 1.5
const allowedPauseMs = 50

/**
 * Sorts the array it is given in place, so callers must not need the old order afterwards.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1]!

const relay = await ScriptedRelay.start()
const ctl = new Controller(relay.adapters)
ctl.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
relay.greet(computer('mac'))
ctl.host = 'mac'

const payloads = await Promise.all(
  Array.from({ length: notices }, (_, at) =>
    relay.seal({ id: '__run__', event: { kind: 'text', runId: 'run-1', sessionId: 'session-1', at } }),
  ),
)
const frames = payloads.map((payload) => JSON.stringify({ t: 'from-host', host: 'mac', payload }))
/**
 * Split and decoded ahead of the rounds, so the bare time holds decryption and parsing but no
 * base64.
 */
const sealed = payloads.map((payload) => payload.split('.').map((part) => Buffer.from(part, 'base64')))

async function bare() {
  const decoder = new TextDecoder()
  const start = performance.now()
  await Promise.all(
    sealed.map(async ([iv, body]) => {
      const plain = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: iv! }, relay.key, body!)
      return JSON.parse(decoder.decode(plain)) as unknown
    }),
  )
  return performance.now() - start
}

async function dispatched() {
  let next = 0
  let inOrder = true
  const start = performance.now()
  await new Promise<void>((resolve) => {
    const unwatch = ctl.onRun(({ at }) => {
      // One notice out of turn makes this false for the rest of the round.
      inOrder &&= at === next
      if (++next < notices) return
      // Without this, the listeners of earlier rounds would run along in the later ones.
      unwatch()
      resolve()
    })
    for (const frame of frames) relay.socket.deliver(frame)
  })
  if (!inOrder) throw new Error('notices arrived out of order')
  return performance.now() - start
}

const measured: { least: number; ours: number }[] = []
// Both are measured right after each other in each round, so a slow moment of the machine tends to
// touch both. 200 ms bare and 260 ms here make a factor of 1.3.
for (let round = 0; round < rounds; round++) measured.push({ least: await bare(), ours: await dispatched() })
const ours = median(measured.map((round) => round.ours))
console.log(`${notices} notices, decrypted and handed on in order: ${ours.toFixed(0)} ms`)
report(
  'times bare decryption and parsing',
  median(measured.map((round) => round.ours / round.least)),
  allowedFactor,
)

/** Takes the frame as the platform does, which writes it out as bytes. */
class Sink extends ScriptedSocket {
  sentBytes = 0

  override send(text: string) {
    this.sentBytes += Buffer.from(text).length
  }
}

const sink = new Sink('')
const uploader = new Controller({
  WebSocket: class {
    /**
     * A constructor that returns an object makes `new` yield that object, so the controller gets
     * `sink`.
     */
    constructor() {
      // biome-ignore lint/correctness/noConstructorReturn: the one socket of this measurement
      return sink
    }
  } as unknown as typeof ScriptedSocket,
})
uploader.connectWithKey('wss://relay.example.org', 'token', 'ann', relay.key, 'phone')
sink.open()
/**
 * The bytes wrap at 256: at index 9, 279 becomes 23.
 */
const file = new Uint8Array(8 * 1024 * 1024).map((_, at) => at * 31)
const pauses: number[] = []
for (let round = 0; round < rounds; round++) {
  const before = sink.sentBytes
  let [last, longest] = [performance.now(), 0]
  // Not awaited, because the loop below ends with the first bytes sent. The empty catch keeps a
  // later rejection from ending the process.
  uploader.commandBinary('fs.writeChunk', {}, file, 60_000, 'mac').catch(() => {})
  while (sink.sentBytes === before) {
    // Gives the event loop a turn without the least delay that a timer has.
    await new Promise(setImmediate)
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }
  pauses.push(longest)
}
uploader.close()
report('longest pause while 8 MiB are encrypted and sent, ms', median(pauses), allowedPauseMs)

function report(what: string, value: number, allowed: number) {
  const verdict = value <= allowed ? 'ok' : 'MISSED'
  if (value > allowed) process.exitCode = 1
  console.log(`${what}: ${value.toFixed(2)} (at most ${allowed}) ${verdict}`)
}
ctl.close()
