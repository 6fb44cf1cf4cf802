import { expect, test, vi } from 'vitest'
import { listeningSpool } from '../../audio/testSound.ts'
import { CallSound } from './CallSound.ts'

test('a call notices that its microphone was unplugged', async () => {
  const opened = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
  const onSilenced = vi.fn()
  const nothing = () => {}
  const sound = new CallSound({
    spool: listeningSpool().spool,
    onFrame: nothing,
    onPlayed: nothing,
    onSilenced,
    onUnrecorded: nothing,
    onEvent: nothing,
    onMicrophoneEvent: nothing,
  })
  await sound.listen()
  const [track] = (await opened.mock.results[0]!.value).getTracks()
  expect(onSilenced).not.toHaveBeenCalled()
  track.dispatchEvent(new Event('ended'))
  expect(onSilenced).toHaveBeenCalledOnce()
  await sound.end()
})
