/*
 * Runs the interpreter's microphone on a played iPhone, from the first frames until both the
 * microphone and the native call audio have been let go.
 */
import { expect, test, vi } from 'vitest'
import { isMicrophoneInUse } from '#media/audio/microphone/openMicrophone.ts'
import { playPhone } from '../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios')
/**
 * Loaded after `playPhone`, so that the modules find the played phone when they are evaluated.
 */
const { startInterpreterMic } = await import('./startInterpreterMic.ts')

test('an iPhone listens as in a call, and lets go of its microphone', async () => {
  const onFrame = vi.fn()
  const microphone = await startInterpreterMic(onFrame, () => {})
  await expect.poll(() => onFrame.mock.calls.length).toBeGreaterThan(5)
  microphone.stop()
  expect(isMicrophoneInUse()).toBe(false)
  await expect.poll(() => phone.calls.at(-1)).toMatchObject({ plugin: 'CallAudioPlayer', method: 'stop' })
})
