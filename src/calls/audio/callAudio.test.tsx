/*
 * Plays sound through the call engine and the cues, and measures what is heard or recorded. Tones
 * of known pitch go in as base64 chunks; hears tells how loud a pitch is at the loudspeaker, and a
 * listening spool hands back the recorded samples. The recording tests run in real time, so
 * lengths are compared with a stopwatch and a margin.
 */
import { expect, test, vi } from 'vitest'
import { startCallMic } from '#media/audio/microphone/callMic.ts'
import { wavHeader } from '#media/audio/wav.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { CallAudioEngine } from './CallAudioEngine.ts'
import { chimePlayer } from './cues/chime.ts'
import { setStillWorkingClip, waitingTone } from './cues/waitingTone.ts'
import { listeningSpool, loudnessOf, meterOfLoudspeaker, toneOf } from './testSound.ts'

const hears = meterOfLoudspeaker()
const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

function stopwatch() {
  // performance.now is monotonic, so a correction of the time of day can't distort the
  // comparisons.
  const start = performance.now()
  return () => (performance.now() - start) / 1000
}

const chunkOf = (hertz: number, seconds: number) =>
  bytesToBase64(new Uint8Array(toneOf(hertz, seconds).buffer))

test('the far end is heard piece by piece, falls silent at once when interrupted, and is heard again', async () => {
  const engine = new CallAudioEngine({ phonePlayback: true })
  const idle = vi.fn()
  engine.onIdle(idle)
  for (let n = 0; n < 4; n++) engine.push(chunkOf(500, 0.1))
  // Decoding this piece fails and the engine leaves it out; the 0.4 seconds queued before it play
  // on to the end.
  engine.push('no base64!')
  expect(engine.playing()).toBe(true)
  await expect.poll(() => idle.mock.calls.length).toBe(1)
  expect([engine.playing(), engine.outputLevel()]).toEqual([false, 0])

  // Long enough to be heard however busy the machine is.
  for (let n = 0; n < 4; n++) engine.push(chunkOf(500, 5))
  await expect.poll(() => hears(500), { interval: 10 }).toBeGreaterThan(0.4)
  // Two decimals are compared, so the level has to lie within 0.005 of 0.45.
  expect(engine.outputLevel()).toBeCloseTo(0.45)
  // Twenty seconds were queued and hardly any of it has been heard, so the silence that follows
  // comes from the flush and not from the end of the sound.
  engine.flush()
  expect(engine.playing()).toBe(false)
  await expect.poll(() => hears(500), { interval: 10 }).toBeLessThan(0.01)
  engine.push(chunkOf(500, 20))
  await expect.poll(() => hears(500), { interval: 10 }).toBeGreaterThan(0.4)
  engine.close()
})

/** The audio graph that starts to play when the engine is given something. */
function graphOf(engine: CallAudioEngine, chunk: string) {
  // The engine's context is private, but each source node knows the context it belongs to. The spy
  // lets the real start run, so the chunk is heard as usual.
  const start = vi.spyOn(AudioBufferSourceNode.prototype, 'start')
  engine.push(chunk)
  const source = start.mock.contexts.at(-1) as AudioBufferSourceNode
  return source.context as AudioContext
}

test('a phone that suspends the sound is asked to go on until it does', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const engine = new CallAudioEngine()
  const idle = vi.fn()
  engine.onIdle(idle)
  const graph = graphOf(engine, chunkOf(500, 0.6))
  // While resume is refused the graph stays suspended, and more than one call shows that the
  // engine keeps asking. Restoring the real method lets a later attempt succeed.
  const refusal = vi.spyOn(graph, 'resume').mockRejectedValue(new Error('a phone call'))
  await graph.suspend()
  await expect.poll(() => refusal.mock.calls.length).toBeGreaterThan(1)
  // Sound that is still queued counts as playing even while the graph stands still.
  expect([graph.state, engine.playing()]).toEqual(['suspended', true])
  refusal.mockRestore()
  await expect.poll(() => idle.mock.calls.length).toBe(1)
  expect(graph.state).toBe('running')
  engine.close()
})

test('the recording tells how much it lacks when the phone suspended the sound', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const engine = new CallAudioEngine({ spool: listeningSpool().spool })
  const graph = graphOf(engine, chunkOf(500, 0.1))
  await engine.recordNative()
  const secondsOfCall = stopwatch()
  await later(700)
  const refusal = vi.spyOn(graph, 'resume').mockRejectedValue(new Error('a phone call'))
  await graph.suspend()
  const suspendedAt = secondsOfCall()
  await later(2000)
  refusal.mockRestore()
  await graph.resume()
  // The recording goes on for a while after the gap, so the loss lies inside it and not at its
  // end.
  await later(700)
  const endsAt = secondsOfCall()
  const { seconds, stopped } = (await engine.finishRecording())!
  expect(stopped?.reason).toBe('gap')
  // Two seconds of suspension have to show up as more than 1.6 lost, which leaves 400 ms for
  // timing.
  expect(stopped!.value).toBeGreaterThan(1600)
  // The loss is in milliseconds. Recorded and lost time together have to give the length of the
  // call: about 1.4 seconds recorded and 2 lost make 3.4.
  const covered = seconds + stopped!.value! / 1000
  expect(covered).toBeGreaterThan(endsAt - 0.4)
  expect(covered).toBeLessThan(secondsOfCall() + 0.4)
  // The gap belongs where the suspension began, about 0.7 seconds in, and not where the sound came
  // back.
  expect(stopped!.atSeconds).toBeLessThan(suspendedAt + 0.3)
  engine.close()
})

test('the recording is as long as the call and has both voices, the far end as it was sent', async () => {
  const { spool, samples } = listeningSpool()
  const engine = new CallAudioEngine({ spool, phonePlayback: true })
  const microphone = await startCallMic(() => {})
  await engine.record(microphone.stream)
  const secondsOfCall = stopwatch()
  await later(1500)
  engine.push(chunkOf(3000, 1))
  await later(1500)
  const endsAt = secondsOfCall()
  const result = await engine.finishRecording()
  const endedAt = secondsOfCall()
  microphone.stop()
  engine.close()

  expect(result!.seconds).toBeGreaterThan(endsAt - 0.3)
  expect(result!.seconds).toBeLessThan(endedAt + 0.3)
  expect(result?.stopped).toBeUndefined()
  const recorded = samples()
  // Goes through the recording in blocks of 240 samples, 10 ms each at 24,000 a second. The first
  // block that is loud at 3000 Hz marks where the far end begins.
  const farEnd = recorded.findIndex(
    (_, at) => at % 240 === 0 && loudnessOf(3000, recorded.slice(at, at + 240)) > 0.2,
  )
  expect(farEnd / 24_000).toBeGreaterThan(1.5)
  // Samples 2400 to 21,600 are the stretch from 0.1 to 0.9 seconds of the one-second tone, which
  // keeps its edges out of the measurement. One decimal is compared, so anything within 0.05 of
  // 0.3 passes.
  expect(loudnessOf(3000, recorded.slice(farEnd + 2400, farEnd + 21_600))).toBeCloseTo(0.3, 1)
  // The test's microphone beeps once a second.
  expect(Math.max(...recorded.slice(0, farEnd - 240))).toBeGreaterThan(0.05)
})

test('a call without a place for its recording goes on without one', async () => {
  const engine = new CallAudioEngine()
  await expect(engine.recordNative()).rejects.toThrow('这通电话没有录音线轴')
  // Finishing without a recording gives undefined, but it is final: the next attempt is refused
  // for a different reason than the first.
  expect(await engine.finishRecording()).toBeUndefined()
  await expect(engine.recordNative()).rejects.toThrow('录音已结束')
  engine.close()
})

test('while a task takes its time its clip is heard, and a result rings', async () => {
  // Scales samples between -1 and 1 to 16-bit integers; 0.5 gives 16383.5, which is stored as
  // 16383.
  const clip = Int16Array.from(toneOf(700, 2), (sample) => sample * 32767)
  // Has to come before waitingTone, which starts loading as soon as it is created and stays silent
  // without an address.
  setStillWorkingClip(URL.createObjectURL(new Blob([wavHeader(clip.byteLength, 24_000), clip])))
  const tone = waitingTone()
  tone.start()
  await expect.poll(() => hears(700), { interval: 10 }).toBeGreaterThan(0.05)
  tone.stop()
  await expect.poll(() => hears(700), { interval: 10 }).toBeLessThan(0.005)
  tone.close()

  const chime = chimePlayer()
  void chime.play()
  // This is the louder of the chime's two partials. It fades within 0.24 seconds, hence the short
  // interval between looks.
  await expect.poll(() => hears(1318.51), { interval: 5 }).toBeGreaterThan(0.01)
  chime.close()
})
