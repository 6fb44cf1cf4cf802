import { expect, test, vi } from 'vitest'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'
import { listeningSpool } from '../../audio/testSound.ts'

const phone = playPhone('ios')
const { CallSound } = await import('./CallSound.ts')

test('a call whose sound can’t be opened lets go of the iPhone’s', async () => {
  vi.stubGlobal(
    'AudioContext',
    class {
      constructor() {
        throw new DOMException('no hardware', 'NotSupportedError')
      }
    },
  )
  const nothing = () => {}
  const open = () =>
    new CallSound({
      spool: listeningSpool().spool,
      onFrame: nothing,
      onPlayed: nothing,
      onSilenced: nothing,
      onUnrecorded: nothing,
      onEvent: nothing,
      onMicrophoneEvent: nothing,
    })
  expect(open).toThrow('no hardware')
  const calls = () =>
    phone.calls.filter(({ plugin }) => plugin === 'CallAudioPlayer').map(({ method }) => method)
  await expect.poll(() => calls().at(-1)).toBe('stop')
})
