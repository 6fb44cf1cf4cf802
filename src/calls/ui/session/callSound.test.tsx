import { afterEach, expect, test, vi } from 'vitest'
import { listeningSpool } from '../../audio/testSound.ts'
import { CallSound, type CallSoundOptions } from './CallSound.ts'
import { speakAside } from './testVoiceMessage.ts'

afterEach(() => void vi.restoreAllMocks().unstubAllGlobals())

const nothing = () => {}
const openSound = (options: Partial<CallSoundOptions> = {}) =>
  new CallSound({
    spool: listeningSpool().spool,
    onFrame: nothing,
    onPlayed: nothing,
    onSilenced: nothing,
    onUnrecorded: nothing,
    onEvent: nothing,
    onMicrophoneEvent: nothing,
    ...options,
  })

test('a call notices that its microphone was unplugged', async () => {
  const opened = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
  const onSilenced = vi.fn()
  const sound = openSound({ onSilenced })
  await sound.listen()
  const [track] = (await opened.mock.results[0]!.value).getTracks()
  expect(onSilenced).not.toHaveBeenCalled()
  track.dispatchEvent(new Event('ended'))
  expect(onSilenced).toHaveBeenCalledOnce()
  await sound.end()
})

test('a call whose sound can’t be opened leaves none open', () => {
  const opened: AudioContext[] = []
  class Context extends AudioContext {
    constructor(options?: AudioContextOptions) {
      // Cues take the rate that there is, the call needs its own.
      if (options?.sampleRate) throw new DOMException('no hardware', 'NotSupportedError')
      super()
      opened.push(this)
    }
  }
  vi.stubGlobal('AudioContext', Context)
  expect(() => openSound()).toThrow('no hardware')
  expect(opened).toEqual([])
})

test('only what the browser says of the microphone is told as its trouble', async () => {
  const sound = openSound()
  const getUserMedia = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
  getUserMedia.mockRejectedValueOnce(new DOMException('', 'NotReadableError'))
  await expect(sound.listen()).rejects.toThrow('麦克风被别的应用占着,先关掉它再打')
  const load = vi.spyOn(AudioWorklet.prototype, 'addModule')
  load.mockRejectedValueOnce(new DOMException('Unable to load a worklet’s module.', 'AbortError'))
  await expect(sound.listen()).rejects.toThrow('Unable to load a worklet’s module.')
  await sound.end()
})

test('what is said into a voice message reaches neither the call nor its recording', async () => {
  const { before, during, after, recordedSilence } = await speakAside(openSound)
  expect([before > 1000, during, after > 1000]).toEqual([true, 0, true])
  expect(recordedSilence).toBeGreaterThan(1.3)
})
