/*
 * Exercises opening the camera, probing for codecs and both kinds of encoder on streams from
 * `getUserMedia`, not on mocked ones. `camera` opens a stream and queues its shutdown in `undo`;
 * `record` builds on it, running an encoder until a condition on the sent frames holds. The tests
 * then judge the decoded bytes, so a wrong format fails even when sending works.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { base64ToBytes } from '#shared/text/base64.ts'
import type { CallVideoConfig, StartEncoder } from './callCamera.ts'
import { openCamera } from './openCamera.ts'
import { probeCallVideo } from './probeCallVideo.ts'
import { startFrameEncoder } from './startFrameEncoder.ts'
import { startStillVp8 } from './startStillVp8.ts'

const undo: (() => void)[] = []
afterEach(() => {
  // `splice(0)` empties the list as it hands the steps over, so the next test starts with none and
  // no step runs twice.
  for (const step of undo.splice(0)) step()
  vi.unstubAllGlobals()
})

async function camera(config: CallVideoConfig) {
  const stream = await openCamera('user', config)
  undo.push(() => stream.getTracks().forEach((track) => void track.stop()))
  return stream
}

/** `at` is the time since the encoder was started. */
type Sent = { isKey: boolean; bytes: Uint8Array; at: number }

/** Runs an encoder until it has sent enough. */
async function record(
  start: StartEncoder,
  config: CallVideoConfig,
  isEnough: (frames: readonly Sent[]) => boolean,
) {
  const frames: Sent[] = []
  const onStop = vi.fn()
  const stream = await camera(config)
  const begun = performance.now()
  const send = (isKey: boolean, data: string) =>
    frames.push({ isKey, bytes: base64ToBytes(data), at: performance.now() - begun })
  const stop = await start(stream, config, { send, onStop })
  // Shown when the wait below times out, to tell an encoder that sent nothing from one that sent
  // the wrong mix.
  const course = () => `sent so far: ${frames.map(({ isKey }) => (isKey ? 'key' : 'small')).join(' ')}`
  await vi.waitFor(() => expect(isEnough(frames), course()).toBe(true))
  stop()
  expect(onStop).not.toHaveBeenCalled()
  return frames
}

const size = { width: 320, height: 240 }
/**
 * A VP8 key frame carries the start code 9d 01 2a in its bytes 3 to 5, which is 157,1,42 in
 * decimal.
 */
const isVp8Key = (bytes: Uint8Array) => [3, 4, 5].map((at) => bytes[at]).join() === '157,1,42'
const isJpeg = (bytes: Uint8Array) => bytes[0] === 0xff && bytes[1] === 0xd8

test('a webcam, which is on no side of a phone, gives its picture', async () => {
  const stream = await camera({ codec: 'vp8', ...size, fps: 10 })
  expect(stream.getVideoTracks()[0]!.readyState).toBe('live')
  expect(stream.getAudioTracks()).toEqual([])
})

test('the phone says what it can send, stills alone when only they are wanted', async () => {
  expect(await probeCallVideo(false)).toEqual({ codecs: expect.arrayContaining(['vp8', 'vp9']) })
  expect(await probeCallVideo(true)).toEqual({ codecs: ['jpeg'] })
  // With no encoder in the platform, VP8 can only come from a canvas that exports WebP.
  vi.stubGlobal('VideoEncoder', undefined)
  expect(await probeCallVideo(false)).toEqual({ codecs: ['vp8'], fallback: 'canvas' })
})

test.each([
  ['from the camera itself', true],
  ['where a page can only play it', false],
])('moving pictures begin with a key frame: %s', async (_, hasProcessor) => {
  // Without this global, `watchFrames` takes its pictures from a hidden video element instead.
  if (!hasProcessor) vi.stubGlobal('MediaStreamTrackProcessor', undefined)
  // Longer than the few frames that a camera has: each must be given back. After one that was left out comes a key.
  const mostAreSmall = (frames: readonly Sent[]) =>
    frames.length >= 15 && frames.filter(({ isKey }) => isKey).length < frames.length / 2
  const frames = await record(startFrameEncoder, { codec: 'vp8', ...size, fps: 10 }, mostAreSmall)
  expect(frames[0]!.isKey && isVp8Key(frames[0]!.bytes)).toBe(true)
})

test.each<[string, StartEncoder, CallVideoConfig['codec'], (bytes: Uint8Array) => boolean]>([
  ['JPEGs', startFrameEncoder, 'jpeg', isJpeg],
  ['key frames of VP8', startStillVp8('canvas'), 'vp8', isVp8Key],
])('still pictures are sent as %s, twice a second', async (_, start, codec, isRight) => {
  const config = { codec, width: 240, height: 240, fps: 2 }
  const frames = await record(start, config, ({ length }) => length >= 3)
  expect(frames.every(({ isKey, bytes }) => isKey && isRight(bytes))).toBe(true)
  // At 2 pictures a second the gap is 500 ms, so the third comes at least 1000 ms after the first;
  // 10 ms are left for timer jitter.
  expect(frames[2]!.at).toBeGreaterThan(990)
})

test('an encoder says that its camera is gone', async () => {
  const config: CallVideoConfig = { codec: 'vp8', ...size, fps: 10 }
  const stream = await camera(config)
  const onStop = vi.fn()
  undo.push(await startFrameEncoder(stream, config, { send: () => {}, onStop }))
  const [track] = stream.getVideoTracks()
  track!.stop()
  // Stopping a track from script fires no `ended` event, so the test sends it by hand.
  track!.dispatchEvent(new Event('ended'))
  expect(onStop).toHaveBeenCalledExactlyOnceWith('所选视频来源已结束')
  // A stopped track stays ended, so a second start on the same stream has to be refused.
  await expect(startFrameEncoder(stream, config, { send: () => {}, onStop })).rejects.toThrow(
    '所选视频来源已结束',
  )
})
