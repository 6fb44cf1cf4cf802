/*
 * Runs the native call audio against a played iPhone, together with the real engine and a spool
 * that keeps what it gets. The first test follows a whole call, from the microphone's start to the
 * closed engine, and compares what was heard, recorded and asked of the phone. The second goes
 * through the ways in which opening the microphone can fail, and checks that it is free again
 * afterwards.
 */
import { expect, test, vi } from 'vitest'
import { isMicrophoneInUse } from '#media/audio/microphone/openMicrophone.ts'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'
import { listeningSpool, loudnessOf, meterOfLoudspeaker, toneOf } from '../testSound.ts'

const phone = playPhone('ios')
/**
 * Static imports would run before `playPhone`, so these modules are loaded once the phone is in
 * place.
 */
const { hasNativeCallAudio, nativeCallAudio } = await import('./nativeCallAudio.ts')
const { CallAudioEngine } = await import('../CallAudioEngine.ts')
const { bytesToBase64 } = await import('#shared/text/base64.ts')

const hears = meterOfLoudspeaker()
const later = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const calls = () =>
  phone.calls.flatMap(({ plugin, method }) =>
    plugin === 'CallAudioPlayer' && method !== 'addListener' ? [method] : [],
  )

test('an iPhone plays and hears a whole call, and both sides are recorded', async () => {
  expect(hasNativeCallAudio()).toBe(true)
  const events: string[] = []
  const bridge = nativeCallAudio({ onEvent: (name) => events.push(name) })
  const { spool, samples } = listeningSpool()
  const callsBefore = calls().length
  const engine = new CallAudioEngine({ spool, phonePlayback: true, output: bridge })
  const idle = vi.fn()
  engine.onIdle(idle)
  await engine.recordNative()
  const start = performance.now()
  const frames: string[] = []
  const microphone = await bridge.startCapture({
    onFrame: (frame) => frames.push(frame),
    onRecordingFrame: engine.recordNativeMic,
    onError: (error) => {
      throw error
    },
  })
  await bridge.activate()
  expect(isMicrophoneInUse()).toBe(true)
  await later(1500)
  engine.push(bytesToBase64(new Uint8Array(toneOf(3000, 20).buffer)))
  await expect.poll(() => hears(3000), { interval: 10 }).toBeGreaterThan(0.4)
  expect(engine.outputLevel()).toBeCloseTo(0.45)
  await later(500)
  engine.flush()
  expect(idle).toHaveBeenCalledOnce()
  // The flush waits for its turn behind earlier requests, so it reaches the phone only after
  // `engine.flush` has returned.
  await expect.poll(() => calls().at(-1)).toBe('flush')
  microphone.stop()
  const result = await engine.finishRecording()
  const seconds = (performance.now() - start) / 1000
  engine.close()

  expect(isMicrophoneInUse()).toBe(false)
  // 320 samples of two bytes are 640 bytes, and base64 turns these into 214 groups of four
  // characters: 856.
  expect(frames[0]).toHaveLength(856)
  // Another sampling rate would halve or double them; a busy machine swallows a part.
  expect(frames.length / 50 / seconds).toBeCloseTo(1, 0)
  // With 0 digits `toBeCloseTo` accepts anything less than 0.5 away from 1.
  expect(result!.seconds / seconds).toBeCloseTo(1, 0)
  const recorded = samples()
  // 2400 samples are a tenth of a second at 24 kHz; an incomplete last tenth is dropped.
  const tenths = Array.from({ length: recorded.length / 2400 }, (_, at) =>
    loudnessOf(3000, recorded.slice(at * 2400, (at + 1) * 2400)),
  )
  expect(Math.max(...tenths)).toBeGreaterThan(0.2)
  // The tone was pushed 1.5 s after the start at the earliest, so sound in the first 36000 samples
  // can only be the near end.
  expect(Math.max(...recorded.slice(0, 36_000))).toBeGreaterThan(0.05)
  expect(events).toEqual(
    expect.arrayContaining(['native.start', 'native.state', 'native.capture.generation']),
  )
  await expect.poll(() => calls().at(-1)).toBe('stop')
  const made = calls().slice(callsBefore)
  expect(made.filter((call) => call !== 'push')).toEqual([
    ...['prepare', 'startCapture', 'activate', 'start', 'flush', 'stopCapture', 'stop'],
  ])
})

test('without echo cancellation there is no microphone, and the next try may have it', async () => {
  phone.setOption('aec', 'off')
  const bridge = nativeCallAudio()
  const handlers = { onFrame: () => {}, onError: () => {} }
  await expect(bridge.startCapture(handlers)).rejects.toThrow('原生通话回声消除未启用')
  phone.setOption('aec', '')
  // The refused start must have given the microphone back, or this one would be turned down as
  // already in use.
  const microphone = await bridge.startCapture(handlers)
  await expect(bridge.startCapture(handlers)).rejects.toThrow('原生麦克风已关闭或正在使用')
  microphone.stop()
  // The call is closed while this start still waits for its first listener, so it has to fail
  // instead of opening the microphone.
  const late = bridge.startCapture(handlers)
  bridge.close()
  await expect(late).rejects.toThrow('通话已结束')
  expect(isMicrophoneInUse()).toBe(false)
})
