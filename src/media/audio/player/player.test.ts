import { expect, test, vi } from 'vitest'
import { forgetAudioSources, resolveAudioUrl } from './audioSources.ts'
import {
  claimAudioPlayer,
  currentAudioClaim,
  releaseAudioPlayer,
  silenceCurrentAudio,
} from './currentAudio.ts'
import { type ScrubPoint, WaveScrub } from './WaveScrub.ts'

test('only one thing sounds at a time', () => {
  const [first, second] = [{ pause: vi.fn() }, { pause: vi.fn() }]
  const isFirst = claimAudioPlayer(first)
  claimAudioPlayer(first)
  expect([isFirst(), first.pause.mock.calls.length]).toEqual([false, 0])
  const isSecond = claimAudioPlayer(second)
  expect([isSecond(), first.pause.mock.calls.length]).toEqual([true, 1])
  const isLoad = currentAudioClaim()
  expect([isSecond(), isLoad()]).toEqual([false, true])
  silenceCurrentAudio()
  expect([isLoad(), second.pause.mock.calls.length]).toEqual([false, 1])
  claimAudioPlayer(second)
  releaseAudioPlayer(first)
  releaseAudioPlayer(second)
  claimAudioPlayer(first)
  expect(second.pause).toHaveBeenCalledOnce()
})

test('a recording is read once, and again after a failure or for somebody else', async () => {
  const read = vi.fn(async () => ({ mediaType: 'audio/webm', dataBase64: 'AAEC' }))
  expect(await resolveAudioUrl('BLOB:x', read)).toBe('BLOB:x')
  const both = [resolveAudioUrl('/a.webm', read, 'me'), resolveAudioUrl('/a.webm', read, 'me')]
  expect(both[0]).toBe(both[1])
  await resolveAudioUrl('/a.webm', read, 'you')
  expect(read).toHaveBeenCalledTimes(2)
  read.mockRejectedValueOnce(new Error('offline'))
  await expect(resolveAudioUrl('/b.webm', read)).rejects.toThrow('offline')
  await resolveAudioUrl('/b.webm', read)
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  forgetAudioSources()
  await Promise.resolve()
  expect(revoke.mock.calls.map(([url]) => url)).toContain(await both[0])
  await resolveAudioUrl('/a.webm', read, 'me')
  expect(read).toHaveBeenCalledTimes(5)
})

const wave = { getBoundingClientRect: () => ({ left: 100, width: 200 }) } as Element
const at = (x: number, y = 0, time = 0): ScrubPoint => ({ id: 1, x, y, at: time })

test.each<[string, ScrubPoint[], Element | null, (number | undefined)[], boolean]>([
  ['a tap', [at(105, 8, 100)], wave, [undefined], true],
  ['a long press', [at(100, 0, 600)], wave, [undefined], false],
  ['a drag along the wave', [at(111), at(200), at(900)], wave, [0.055, 0.5, 1], false],
  ['a drag beside the wave', [at(200), at(300)], null, [undefined, undefined], false],
  ['a scrolling finger', [at(105, 40), at(300, 40)], wave, [undefined, undefined], false],
])('%s', (_, moves, target, places, isTap) => {
  const scrub = new WaveScrub()
  scrub.press(at(100), target)
  expect(moves.map((point) => scrub.move(point))).toEqual(places)
  scrub.release(moves.at(-1)!)
  expect([scrub.click(), scrub.click()]).toEqual([isTap, true])
})
