import { expect, test, vi } from 'vitest'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'
import { listeningSpool } from '../../audio/testSound.ts'
import type { CallSoundOptions } from './CallSound.ts'

const phone = playPhone('ios')
const { CallSound } = await import('./CallSound.ts')
const { speakAside } = await import('./testVoiceMessage.ts')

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

test('what is said into a voice message reaches neither the iPhone’s call nor its recording', async () => {
  const { before, during, after, recordedSilence } = await speakAside(openSound)
  expect([before > 1000, during, after > 1000]).toEqual([true, 0, true])
  expect(recordedSilence).toBeGreaterThan(1.3)
})

test('a call whose sound can’t be opened lets go of the iPhone’s', async () => {
  vi.stubGlobal(
    'AudioContext',
    class {
      constructor() {
        throw new DOMException('no hardware', 'NotSupportedError')
      }
    },
  )
  expect(openSound).toThrow('no hardware')
  const calls = () =>
    phone.calls.filter(({ plugin }) => plugin === 'CallAudioPlayer').map(({ method }) => method)
  await expect.poll(() => calls().at(-1)).toBe('stop')
})
