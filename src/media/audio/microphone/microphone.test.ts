/*
 * Checks the gain control, the framing, the number conversion and the graph watch without real
 * audio. Sine blocks and a hand-driven clock make the results repeatable, so the expected numbers
 * follow from the presets and limits in the code.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock } from '#platform/manualClock.ts'
import { AutoGainControl, applyAutoGain, freshGainState, gainPreset } from './autoGain.ts'
import { floatToPcm16, frameChunker } from './frames.ts'
import { watchAudioGraph } from './watchAudioGraph.ts'

const block = (loudness: number, length = 320) =>
  Float32Array.from({ length }, (_, at) => loudness * Math.sin(at / 5))
const peakOf = (samples: Float32Array) => Math.max(...samples.map(Math.abs))

test('a quiet voice becomes louder little by little, and never too loud', () => {
  const control = new AutoGainControl()
  const peaks = Array.from({ length: 200 }, () => peakOf(control.apply(block(0.05))))
  // The first block moves the learned gain from 1 to 1.88 and the gain itself to about 1.53, so a
  // peak of 0.05 stays near 0.076.
  expect(peaks[0]).toBeLessThan(0.08)
  expect(peaks.at(-1)).toBeGreaterThan(0.3)
  // A sudden full-scale block is capped at once, because both ends of its gain ramp are limited to
  // 0.95.
  expect(peakOf(control.apply(block(1)))).toBeLessThanOrEqual(0.95)
})

test('after a short silence the control rests and keeps what it has learned', () => {
  const state = freshGainState()
  const hear = (loudness: number, blocks: number) => {
    for (let n = 0; n < blocks; n++) applyAutoGain(block(loudness), state, gainPreset)
    return { ...state }
  }
  const { gain } = hear(0.05, 100)
  const pause = hear(0, 5)
  expect(pause.gain).toBeGreaterThanOrEqual(gain)
  // The sixth quiet block exceeds holdFrames, so the gain goes half of the way back to 1.
  expect(hear(0, 1).gain).toBeCloseTo((pause.gain + 1) / 2)
  expect(hear(0, 20)).toMatchObject({ gain: expect.closeTo(1), learned: pause.learned })
})

test('what is no number is silence', () => {
  const samples = Float32Array.of(Number.NaN, Number.POSITIVE_INFINITY, 0.5)
  expect([...new AutoGainControl().apply(samples)].slice(0, 2)).toEqual([0, 0])
})

test('blocks of any length give frames of one size, the rest comes at the end', () => {
  const frames: number[] = []
  const chunker = frameChunker((frame) => frames.push(frame.length))
  for (let n = 0; n < 8; n++) chunker.push(new Float32Array(128))
  // 8 × 128 = 1024 samples make three frames of 320 and leave 64; the second flush finds nothing.
  expect(frames).toEqual([320, 320, 320])
  chunker.flush()
  chunker.flush()
  expect(frames).toEqual([320, 320, 320, 64])
})

test('samples become whole numbers of 16 bits', () => {
  const bytes = floatToPcm16(Float32Array.of(-2, -0.5, 0, 0.5, 1))
  // Negative samples scale by 32768 and others by 32767, cut toward zero: 0.5 gives 16383.5 and so
  // 16383.
  expect([...new Int16Array(bytes.buffer)]).toEqual([-32768, -16384, 0, 16383, 32767])
})

test('an audio graph that stalls is woken, but not all the time', async () => {
  const clock = new ManualClock()
  const events: unknown[][] = []
  const context = Object.assign(new EventTarget(), {
    state: 'suspended' as const,
    resume: vi.fn(async () => {}),
  })
  let silence = 0
  const told = (...event: unknown[]) => events.push(event)
  const stop = watchAudioGraph(context, () => silence, 'mic', told, clock)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  context.dispatchEvent(new Event('statechange'))
  // Comes within 400 ms of the first wake-up and is therefore swallowed.
  context.dispatchEvent(new Event('statechange'))
  silence = 701
  await clock.advance(400)
  expect(events.filter(([name]) => name === 'mic.stalled')).toEqual([
    ['mic.stalled', 'statechange:suspended'],
    ['mic.stalled', 'no frames for 701 ms'],
  ])
  stop()
  await clock.advance(4000)
  // The stopped watch has made no further attempt and left no timer behind.
  expect([context.resume.mock.calls.length, clock.pending]).toEqual([2, 0])
})
