import { expect, test, vi } from 'vitest'
import { heldReply } from '#relay/testRelay.ts'
import { SoundTrack } from './SoundTrack.ts'

/** Two seconds of an MP3 without a sound. */
function silence() {
  const frame = new Uint8Array(104)
  frame.set([0xff, 0xfb, 0x10, 0xc4])
  return URL.createObjectURL(new Blob(Array.from({ length: 77 }, () => frame)))
}

test('a recording that was still loading when its pane was hidden stays silent, until it is tapped again', async () => {
  const { give, reply } = heldReply<string>()
  const onPlay = vi.fn()
  const track = new SoundTrack(2000)
  const end = track.attach({ load: () => reply, onPlay })
  const started = track.toggle()
  track.pause()
  expect(track.snapshot().isLoading).toBe(false)
  give(silence())
  await started
  expect(onPlay).not.toHaveBeenCalled()
  await track.toggle()
  expect(onPlay).toHaveBeenCalledOnce()
  end()
})

test('a recording whose address has ended meanwhile goes on where it was left', async () => {
  const addresses = [silence(), silence()]
  const track = new SoundTrack(2000)
  const onUnplayable = vi.fn()
  const end = track.attach({ load: async () => addresses.shift()!, onUnplayable })
  URL.revokeObjectURL(addresses[0]!)
  await track.seek(1.5)
  await vi.waitFor(() => expect(onUnplayable).toHaveBeenCalledWith('missing'))
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  await track.toggle()
  expect(play.mock.contexts).toMatchObject([{ currentTime: 1.5 }])
  play.mockRestore()
  end()
})
