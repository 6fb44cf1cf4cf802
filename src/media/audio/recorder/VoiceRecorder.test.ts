/*
 * Drives a recorder with a clock moved by hand and a fake device, so that permission, sound,
 * levels and breakdowns come exactly when a test wants them. Each test starts with a fresh
 * recorder already attached under the key me|chat. Sound goes in through the fake's say, loudness
 * through hear, and results are read from the snapshot or the mocks. Since a recording ends in a
 * later microtask, tests wait for settled before they look at the outcome. The last tests check
 * the arithmetic of the bars and the choice of format on their own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ManualClock, settled } from '#platform/manualClock.ts'
import { asides } from '../microphone/asides.ts'
import { FakeRecording } from './fakeRecording.ts'
import { RunningWaveform } from './RunningWaveform.ts'
import { pickRecorderFormat } from './recorderFormats.ts'
import {
  maxVoiceRecordingMs,
  VoiceRecorder,
  type VoiceRecorderNews,
  type VoiceRecorderParts,
  voiceMaxBytes,
  voiceWarnAtMs,
} from './VoiceRecorder.ts'

let clock: ManualClock
/** Moves the time on without a look at each tick. */
let skipped: number
let device: FakeRecording
/**
 * Belongs to the latest recording that began to watch its level, so a start has to be awaited
 * before it is called.
 */
let hear: (level: number) => void
let recorder: VoiceRecorder
const unfinished = { begin: () => () => {}, add: vi.fn(async () => {}), remove: vi.fn(async () => {}) }
const onDraft = vi.fn()
const onWarning = vi.fn()

beforeEach(() => {
  // The mocks are shared by all tests; this empties their calls, which several tests count.
  vi.clearAllMocks()
  clock = new ManualClock()
  skipped = 0
  device = new FakeRecording()
  // The time read here is the clock's plus what was skipped. Raising skipped makes the recording
  // look longer at the next tick, without running the thousands of ticks between.
  const parts: VoiceRecorderParts = {
    clock: { after: clock.after, every: clock.every, now: () => clock.now() + skipped },
    format: () => ({ mimeType: 'audio/webm', extension: 'webm' }),
    // Looks the method up at each call, so a test may replace it on the device later. record is
    // taken once, right here, and wouldn't notice that.
    openMicrophone: () => device.openMicrophone(),
    enhance: async (stream) => ({ stream, stop: () => {} }),
    record: device.record,
    watchLevel: (_, onLevel) => {
      hear = onLevel
      return () => {}
    },
    unfinished,
  }
  recorder = new VoiceRecorder(parts)
  recorder.attach({ onDraft, onWarning }, 'me|chat')
})

const state = () => recorder.snapshot().state
const draftText = async () => recorder.snapshot().draft?.blob.text()

test('what was said becomes a draft with its length and its bars', async () => {
  await recorder.start()
  // This second start finds a capture and returns at once; the single entry in sounds at the end
  // proves it.
  void recorder.start()
  hear(200)
  device.sounds[0]!.say('hello ')
  await clock.advance(1500)
  expect(recorder.snapshot()).toMatchObject({ state: 'recording', durationMs: 1500, level: 200 })
  device.sounds[0]!.say('world')
  recorder.stop()
  // The fake answers in a microtask, so the state between stop and the finished draft can be seen
  // here.
  expect(state()).toBe('stopping')
  await settled()
  expect(state()).toBe('preview')
  expect(onDraft.mock.calls[0]?.[0]).toMatchObject({
    durationMs: 1500,
    extension: 'webm',
    mediaType: 'audio/webm',
  })
  // One level was heard, so every bar covers the place from 0 to 1 and shows 200.
  expect(onDraft.mock.calls[0]?.[0].waveform).toEqual(Array(64).fill(200))
  expect([await draftText(), device.open, device.sounds.length]).toEqual(['hello world', 0, 1])
})

test('a permission that comes after the finger has left opens nothing for long', async () => {
  const start = recorder.start()
  // Start has run up to its wait for the microphone. Cancelling raises the start number, so the
  // microphone is released as soon as it arrives and no recorder is made.
  recorder.cancel()
  expect(state()).toBe('idle')
  await start
  expect([device.open, device.sounds.length, state()]).toEqual([0, 0, 'idle'])
})

test('a permission that is refused after that leaves the next recording alone', async () => {
  let refuse = (_: Error) => {}
  const late = new Promise<never>((_, reject) => {
    refuse = reject
  })
  // Just the first start gets the promise that stays open; the second one opens the fake
  // microphone as usual.
  vi.spyOn(device, 'openMicrophone').mockReturnValueOnce(late)
  const first = recorder.start()
  recorder.cancel()
  await recorder.start()
  device.sounds[0]!.say('x')
  // The first start fails while the second records. Its number is out of date, so it must neither
  // clear the new capture nor show its error.
  refuse(new Error('late'))
  await first
  recorder.stop()
  await settled()
  expect(state()).toBe('preview')
})

test('the recording ends by itself when it is long enough, after a warning', async () => {
  await recorder.start()
  device.sounds[0]!.say('x')
  // Ticks at 100, 200, 300 and 400 ms now read 1,769,900, 1,770,000, 1,770,100 and 1,770,200. The
  // second reaches the warning mark, and the two after it must not warn again.
  skipped = voiceWarnAtMs - 200
  await clock.advance(400)
  expect([state(), onWarning.mock.calls.length]).toEqual(['recording', 1])
  // The next tick reads 500 ms more than the longest recording; the length is capped, so the draft
  // has exactly the maximum.
  skipped = maxVoiceRecordingMs
  await clock.advance(100)
  expect(recorder.snapshot()).toMatchObject({ state: 'preview', durationMs: maxVoiceRecordingMs })
})

test('a recording that grows too large ends in time to be kept', async () => {
  await recorder.start()
  // 1000 bytes below the limit is already within the 64 KiB held back for the last piece. The
  // recorder stops by itself, and the sound still fits.
  device.sounds[0]!.say('x'.repeat(voiceMaxBytes - 1000))
  await settled()
  expect(state()).toBe('preview')
})

test.each<[string, () => void]>([
  ['the microphone goes away', () => device.track.dispatchEvent(new Event('ended'))],
  ['the recorder breaks', () => device.sounds[0]!.end(new Error('broken'))],
])('when %s, what was said so far is kept', async (_, happens) => {
  await recorder.start()
  device.sounds[0]!.say('so far')
  // A lost track goes through stop, while a broken recorder reports its end directly, without the
  // stopping state. Both end in a draft, as there is sound to keep.
  happens()
  await settled()
  expect([state(), await draftText(), device.open]).toEqual(['preview', 'so far', 0])
})

test('without a sound there is no draft, but a reason', async () => {
  await recorder.start()
  recorder.stop()
  await settled()
  expect([state(), recorder.snapshot().error?.message]).toEqual(['error', '没有录到声音'])
  // With no capture left, cancel clears the error instead of a recording.
  recorder.cancel()
  expect([state(), recorder.snapshot().error]).toEqual(['idle', undefined])
})

test.each([
  ['NotAllowedError', '拿不到麦克风权限'],
  ['NotReadableError', '无法访问麦克风'],
])('a microphone that stays closed with a %s is explained: %s', async (name, message) => {
  device.openMicrophone = async () => {
    // The text of the exception stays the same in both cases, so the message shown has to come
    // from its name.
    throw new DOMException('Could not start audio source', name)
  }
  await recorder.start()
  expect(recorder.snapshot()).toMatchObject({ state: 'error', error: { message } })
})

test.each([
  ['is handed to them', () => {}, ['hello']],
  ['stays dropped if it was', () => recorder.cancel(), []],
])('what somebody says while they are led away %s', async (_, before, handedOver) => {
  const onLeft = vi.fn<NonNullable<VoiceRecorderNews['onLeft']>>()
  // Takes the place of the owner attached before each test, and has no key, so nothing is stored
  // on the way.
  const leave = recorder.attach({ onLeft })
  await recorder.start()
  device.sounds[0]!.say('hello')
  before()
  // Leaving lets go of the capture before its sound arrives. The sound then goes to the onLeft of
  // the one who left, unless the recording was cancelled before.
  leave()
  await settled()
  expect(await Promise.all(onLeft.mock.calls.map(([{ blob }]) => blob.text()))).toEqual(handedOver)
})

test('a dropped recording leaves nothing behind, one whose page goes away stays', async () => {
  await recorder.start()
  device.sounds[0]!.say('secret')
  expect(unfinished.add).toHaveBeenCalledOnce()
  recorder.cancel()
  await settled()
  expect([state(), onDraft.mock.calls.length]).toEqual(['idle', 0])
  // The key was copied into the capture at the start, and the removal follows when the sound has
  // ended.
  expect(unfinished.remove).toHaveBeenCalledExactlyOnceWith('me|chat')

  const leave = recorder.attach({ onDraft }, 'me|chat')
  await recorder.start()
  device.sounds[1]!.say('later')
  // Leaving isn't cancelling: the stored pieces stay, no draft is announced, and the count of
  // removals remains at the one from above.
  leave()
  await settled()
  expect([device.open, onDraft.mock.calls.length, unfinished.remove.mock.calls.length]).toEqual([0, 0, 1])
})

test.each<[string, () => unknown]>([
  ['is sent', () => recorder.stop()],
  ['is dropped', () => recorder.cancel()],
  ['breaks off', () => device.sounds[0]!.end(new Error('broken'))],
  ['loses its microphone', () => device.track.dispatchEvent(new Event('ended'))],
  ['is left', () => recorder.attach({})()],
])('others hear nothing from the first moment of a recording until it %s', async (_, end) => {
  const start = recorder.start()
  // Checked before the start is awaited: the state is requesting by then, and that already counts
  // as speaking.
  expect(asides.snapshot().isSpeaking).toBe(true)
  await start
  expect(asides.snapshot().isSpeaking).toBe(true)
  end()
  await settled()
  expect(asides.snapshot().isSpeaking).toBe(false)
})

const refused = () => Promise.reject(new DOMException('', 'NotAllowedError'))
/**
 * Never settles, so start never gets past its wait. The state has to be put right by whoever
 * cancels or leaves.
 */
const unanswered = () => new Promise<never>(() => {})

test.each<[string, typeof unanswered, () => unknown]>([
  ['is refused', refused, () => {}],
  ['never opens, and the finger leaves', unanswered, () => recorder.cancel()],
  ['never opens, and the page closes', unanswered, () => recorder.attach({})()],
])('others hear again when a microphone %s', async (_, openMicrophone, end) => {
  device.openMicrophone = openMicrophone
  void recorder.start()
  end()
  await settled()
  expect(asides.snapshot().isSpeaking).toBe(false)
})

const upTo = (count: number) => Array.from({ length: count }, (_, at) => at)

// Bar b begins at level floor(b * count / 64) and covers at least one level. With 10 levels, bars
// 0 to 6 show level 0 and bar 7 shows level 1. With 65, the last bar covers levels 63 and 64,
// whose mean of 63.5 is rounded to 64.
test.each([
  ['nothing', [], Array(64).fill(0)],
  ['a few levels', upTo(10), upTo(64).map((bar) => Math.floor((bar * 10) / 64))],
  ['as many levels as bars', upTo(64), upTo(64)],
  ['one more', upTo(65), [...upTo(63), 64]],
  ['two for each bar', upTo(128).map((at) => at - (at % 2)), upTo(64).map((bar) => 2 * bar)],
])('the bars of %s are those of the whole recording', (_, levels, bars) => {
  const running = new RunningWaveform()
  for (const level of levels) running.add(level)
  expect(running.bars()).toEqual(bars)
})

test('the first format that the device can write is taken', () => {
  // The two webm entries come first in the list and are turned down, so the search goes on to the
  // last one.
  expect(pickRecorderFormat((type) => type === 'audio/mp4')?.extension).toBe('m4a')
  expect(pickRecorderFormat(() => false)).toBeUndefined()
})
