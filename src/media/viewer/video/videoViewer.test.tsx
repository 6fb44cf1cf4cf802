/*
 * Runs the video viewer in a real browser with a recorded film, and checks both what the user is
 * shown and what the video element does. The tests share one address of the film, while the spies
 * are set up before each test and restored after it. Failures are staged with revoked addresses, a
 * fetch that rejects and a media error put on the element by hand. Tests that seek wait first
 * until the slider knows the length.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { PaneShown } from '#ui/layers/PaneShown.tsx'
import { claimAudioPlayer } from '../../audio/player/currentAudio.ts'
import { film } from '../../gallery/paint.ts'
import { playEndlessly } from '../../testPlay.ts'
import { VideoViewerPortal, type VideoViewerProps } from './FullscreenVideoViewer.tsx'

setLocale('zh')

/** Browsers record videos that don't say how long they are. */
let src: string
beforeAll(async () => {
  // Shared by all tests, so none may revoke it; those that need an address that ends make a copy
  // with its own.
  src = URL.createObjectURL(await film(160, 90, 1500))
})
// Vitest takes a function returned from this hook for a teardown; void makes sure nothing is
// returned.
beforeEach(() => void playEndlessly())
afterEach(() => vi.restoreAllMocks())

const open = (props: Partial<VideoViewerProps> = {}) =>
  render(<VideoViewerPortal src={src} name="下山.mp4" muted onClose={() => {}} {...props} />)
/**
 * A locator is looked up anew at each use, so it can stand here before anything is rendered.
 */
const viewer = page.getByRole('dialog', { name: '下山.mp4' })
/**
 * Exact, because 播放 is also the beginning of 播放速度 and would find both buttons.
 */
const button = (name: string | RegExp) => viewer.getByRole('button', { name, exact: true })
const video = () => viewer.element().querySelector('video')!

test('a video plays by itself, tells its length, and goes where the slider is put', async () => {
  await open()
  await expect.element(button('暂停')).toBeVisible()
  const slider = viewer.getByRole('slider', { name: '播放进度' })
  await vi.waitFor(() => expect(Number(slider.element().getAttribute('max'))).toBeGreaterThan(1))
  await button('暂停').click()
  await expect.element(button('播放')).toBeVisible()
  slider.element().focus()
  await userEvent.keyboard('{Home}')
  await vi.waitFor(() => expect(video().currentTime).toBe(0))
  // Each round reads the rate, then clicks on to the next. The fourth click leaves 1x for the
  // second time, so the rate ends at 1.5.
  for (const rate of ['1x', '1.5x', '2x', '1x']) {
    await expect.element(button(/播放速度/)).toHaveTextContent(rate)
    await button(/播放速度/).click()
  }
  expect(video().playbackRate).toBe(1.5)
})

test('one sound at a time: a video with sound silences a voice message, and the other way round', async () => {
  const message = { pause: vi.fn() }
  claimAudioPlayer(message)
  await open()
  await expect.element(button('暂停')).toBeVisible()
  // The viewer opens muted, and a muted video leaves the voice message playing; turning the sound
  // on is what pauses it.
  expect(message.pause).not.toHaveBeenCalled()
  await button('开声音').click()
  expect(message.pause).toHaveBeenCalledTimes(1)
  claimAudioPlayer(message)
  await expect.element(button('播放')).toBeVisible()
})

test('what cannot be played says so, and the viewer can still be closed', async () => {
  const onClose = vi.fn()
  // Plain text can be fetched but not decoded, so the notice speaks of the format and not of
  // loading.
  await open({ src: URL.createObjectURL(new Blob(['nothing'])), onClose })
  await expect.element(viewer.getByRole('alert')).toHaveTextContent('这个视频格式播放不了')
  await button('关闭').click()
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('what could not be fetched is no wrong format, and plays once it is there', async () => {
  const gone = URL.createObjectURL(new Blob(['x']))
  URL.revokeObjectURL(gone)
  await open({ src: gone })
  await expect.element(viewer.getByRole('alert')).toHaveTextContent('视频加载失败')
  // The element gets a working address directly; the play button must then start it and take the
  // notice away.
  video().src = src
  await button('播放').click()
  await expect.element(button('暂停')).toBeVisible()
  await expect.element(viewer.getByRole('alert')).not.toBeInTheDocument()
})

/** The line is gone for a moment, in the middle of a video. */
async function breakOff() {
  const offline = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  // Code 2 is the network error of the media element. The element itself is intact, so its error
  // is overridden before the event is sent by hand.
  const error = vi.spyOn(video(), 'error', 'get').mockReturnValue({ code: 2 } as MediaError)
  video().dispatchEvent(new Event('error'))
  await expect.element(viewer.getByRole('alert')).toHaveTextContent('视频加载失败')
  // Both overrides stay until the notice is there, as it may come some time after the event.
  offline.mockRestore()
  error.mockRestore()
}

test('a video that breaks off goes on where it was', async () => {
  await open()
  const slider = viewer.getByRole('slider', { name: '播放进度' })
  await vi.waitFor(() => expect(Number(slider.element().getAttribute('max'))).toBeGreaterThan(1))
  await button('暂停').click()
  await slider.fill('0.9')
  await vi.waitFor(() => expect(video().currentTime).toBe(0.9))
  await breakOff()
  // What was played tells where it went on, unless it begins again.
  vi.restoreAllMocks()
  video().loop = false
  await button('播放').click()
  // The last played range starts where playing went on. One digit allows a difference below 0.05:
  // 0.87 would pass, a start from 0 would not.
  await vi.waitFor(() => expect(video().played.start(video().played.length - 1)).toBeCloseTo(0.9, 1))
})

test('a video whose address has ended meanwhile waits where it was left, and goes on from there', async () => {
  const ended = URL.createObjectURL(await (await fetch(src)).blob())
  const renew = vi.fn(async () => src)
  await open({ src: ended, renew })
  const slider = viewer.getByRole('slider', { name: '播放进度' })
  await vi.waitFor(() => expect(Number(slider.element().getAttribute('max'))).toBeGreaterThan(1))
  await button('暂停').click()
  await slider.fill('0.9')
  await vi.waitFor(() => expect(video().currentTime).toBe(0.9))
  URL.revokeObjectURL(ended)
  // Here fetch keeps working: only the address is dead, so the viewer renews it without a click.
  vi.spyOn(video(), 'error', 'get').mockReturnValue({ code: 2 } as MediaError)
  video().dispatchEvent(new Event('error'))
  // Address and position are compared together, as a new source alone would begin at 0.
  await vi.waitFor(() => expect([video().src, video().currentTime]).toEqual([src, 0.9]))
  await expect.element(button('播放')).toBeVisible()
  await expect.element(viewer.getByRole('alert')).not.toBeInTheDocument()
  expect(renew).toHaveBeenCalledTimes(1)
})

test('a video whose address ended while there was no line goes on where it was', async () => {
  const ended = URL.createObjectURL(await (await fetch(src)).blob())
  // The first request for a new address fails and later ones succeed, so the address is renewed
  // only after the break.
  const renew = vi.fn(async () => src).mockRejectedValueOnce(new Error('offline'))
  await open({ src: ended, renew })
  const slider = viewer.getByRole('slider', { name: '播放进度' })
  await vi.waitFor(() => expect(Number(slider.element().getAttribute('max'))).toBeGreaterThan(1))
  await button('暂停').click()
  await slider.fill('0.9')
  await vi.waitFor(() => expect(video().currentTime).toBe(0.9))
  URL.revokeObjectURL(ended)
  await breakOff()
  vi.restoreAllMocks()
  video().loop = false
  await button('播放').click()
  await vi.waitFor(() => expect(video().src).toBe(src))
  await vi.waitFor(() => expect(video().played.start(video().played.length - 1)).toBeCloseTo(0.9, 1))
})

test('a video that was paused stays so when the line is back', async () => {
  await open()
  const slider = viewer.getByRole('slider', { name: '播放进度' })
  await vi.waitFor(() => expect(Number(slider.element().getAttribute('max'))).toBeGreaterThan(1))
  await button('暂停').click()
  await expect.element(button('播放')).toBeVisible()
  await breakOff()
  // Forgets the calls made since opening, so that only those after the line's return count.
  const play = vi.mocked(video().play).mockClear()
  window.dispatchEvent(new Event('online'))
  await expect.element(viewer.getByRole('alert')).not.toBeInTheDocument()
  // Checked once the notice is gone, when the viewer has already reacted to the line's return.
  expect(play).not.toHaveBeenCalled()
  await button('播放').click()
  await expect.element(button('暂停')).toBeVisible()
})

test('the caller saves in its own way and tells how far it is', async () => {
  const onSave = vi.fn()
  const { rerender } = await open({ onSave })
  await button('保存').click()
  expect(onSave).toHaveBeenCalledTimes(1)
  await rerender(
    <VideoViewerPortal src={src} name="下山.mp4" muted onClose={() => {}} onSave={onSave} savePct={42} />,
  )
  await expect.element(button('42%')).toBeDisabled()
})

test.each([
  ['plays', async () => {}],
  ['has broken off', breakOff],
])('a video that %s waits where it is while another room is in sight', async (_, happen) => {
  const inRoom = (isShown: boolean) => (
    <PaneShown value={isShown}>
      <VideoViewerPortal src={src} name="下山.mp4" muted onClose={() => {}} />
    </PaneShown>
  )
  const { rerender } = await render(inRoom(true))
  // Held on to, so that the end can prove the same element is shown again and not a new one.
  const film = document.querySelector('video')!
  // To find its length, it goes to its end first.
  const slider = viewer.getByRole('slider', { name: '播放进度' })
  await vi.waitFor(() => expect(Number(slider.element().getAttribute('max'))).toBeGreaterThan(1))
  await vi.waitFor(() => expect(film.currentTime).toBeGreaterThan(0.2))
  await happen()
  await rerender(inRoom(false))
  const play = vi.mocked(film.play).mockClear()
  // Even the line's return must not start a video that is out of sight.
  window.dispatchEvent(new Event('online'))
  // Paused, not seeking, of known length and past 0.2. A recording without a stated length reports
  // Infinity, which the bound of 9 rules out.
  const rests = () => [film.paused, film.seeking, film.duration < 9, film.currentTime > 0.2]
  await vi.waitFor(() => expect(rests()).toEqual([true, false, true, true]))
  expect(play).not.toHaveBeenCalled()
  const left = film.currentTime
  await rerender(inRoom(true))
  await expect.element(button('播放')).toBeVisible()
  expect(video()).toBe(film)
  expect(film.currentTime).toBe(left)
})

test('a closed viewer lets go of its video', async () => {
  const { unmount } = await open()
  // Taken before unmounting, as the viewer can't be found afterwards.
  const element = video()
  await unmount()
  expect([element.paused, element.getAttribute('src')]).toEqual([true, null])
})
