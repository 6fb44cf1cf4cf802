/*
 * Checks the fallback for iPhones from probe to sent key frame, with a simulated phone that
 * records the plugin calls.
 */
import { expect, test, vi } from 'vitest'
import { playPhone } from '../../../../sandbox/shell/page/playPhone.ts'

const phone = playPhone('ios')
/**
 * Static imports would be evaluated before `playPhone` runs, so these modules are loaded
 * dynamically, once the phone is in place.
 */
const { probeCallVideo } = await import('./probeCallVideo.ts')
const { startStillVp8 } = await import('./startStillVp8.ts')

test('an iPhone without an encoder has its app make the key frames', async () => {
  vi.stubGlobal('VideoEncoder', undefined)
  expect(await probeCallVideo(false)).toEqual({ codecs: ['vp8'], fallback: 'ios' })
  const stream = await navigator.mediaDevices.getUserMedia({ video: true })
  const send = vi.fn()
  const onStop = vi.fn()
  const config = { codec: 'vp8' as const, width: 320, height: 240, fps: 10 }
  const stop = await startStillVp8('ios')(stream, config, { send, onStop })
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith(true, expect.any(String)))
  stop()
  expect(onStop).not.toHaveBeenCalled()
  // Shows that the frame came by way of the plugin, not from the canvas alone.
  expect(phone.calls.some(({ plugin, method }) => `${plugin}.${method}` === 'CallVp8.encode')).toBe(true)
  for (const track of stream.getTracks()) track.stop()
})
