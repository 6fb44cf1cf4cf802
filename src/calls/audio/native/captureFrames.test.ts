/*
 * Feeds made-up microphone events to `CaptureFrames` and checks which are taken, what is told
 * about the others and which are refused with an error. Each event carries the same sound twice,
 * as 320 samples and as 480.
 */
import { expect, test } from 'vitest'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { CaptureFrames } from './CaptureFrames.ts'

const soundOf = (length: number, sample = 0.1) =>
  bytesToBase64(new Uint8Array(new Float32Array(length).fill(sample).buffer))

const event = (sequence: number, frameOffset: number, more: Record<string, unknown> = {}) => ({
  ...{ generation: 0, sequence, frameOffset, actualAec: true },
  ...{ b64: soundOf(320), recordingB64: soundOf(480) },
  ...more,
})

test('each frame is taken once and in order, a new microphone starts anew, and what is missing is told', () => {
  const told: unknown[][] = []
  const frames = new CaptureFrames((...event) => told.push(event))
  // The second event with sequence 1 is a repeat. Offset 960 comes where 640 was due, so a gap of
  // 320 is told and the recording goes on at 960 × 1.5 = 1440. Offset 320 then lies behind, and
  // the last event still belongs to generation 0.
  const offsets = [
    event(0, 0),
    event(1, 320),
    event(1, 640),
    event(2, 960),
    event(3, 320),
    event(4, 0, { generation: 1 }),
    event(5, 1280),
  ].map((each) => frames.read(each)?.recordingOffset)
  expect(offsets).toEqual([0, 480, undefined, 1440, undefined, 0, undefined])
  expect(told).toEqual([
    ['native.capture.generation', 0],
    ['native.capture.gap', 320],
    ['native.capture.generation', 1],
  ])
})

test('only the speech service gets an even loudness', () => {
  const frames = new CaptureFrames(() => {})
  for (let at = 0; at < 100; at++) frames.read(event(at, at * 320))
  const { samples, recording } = frames.read(event(100, 32_000))!
  // The sample went through a `Float32Array`, so it equals 0.1 only after the same rounding.
  expect([samples[0]! > 0.2, recording[0]]).toEqual([true, Math.fround(0.1)])
  expect(frames.level).toBeGreaterThan(0.2)
})

test.each([
  [{ frameOffset: 100 }, '原生麦克风帧位置无效'],
  [{ generation: -1 }, '原生麦克风帧位置无效'],
  [{ actualAec: 1 }, '原生通话回声消除未启用'],
  [{ b64: undefined }, '原生麦克风音频块缺失'],
  [{ recordingB64: soundOf(320) }, '原生麦克风音频块长度不符'],
  [{ b64: soundOf(320, Number.NaN) }, '原生麦克风包含无效采样'],
])('%o is refused', (more, message) =>
  expect(() => new CaptureFrames(() => {}).read(event(0, 0, more))).toThrow(message),
)
