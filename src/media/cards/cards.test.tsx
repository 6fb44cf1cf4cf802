/*
 * Renders the cards in a browser and checks what they show and how often they ask their loaders.
 * The loaders are small objects made for each test, with spies that count the calls and variables
 * through which a test changes the answer or triggers a retry midway. Fetches and image events end
 * later than the rendering, so the tests that depend on them wait with retrying expectations
 * before they compare counts.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { FileCard } from './FileCard.tsx'
import { ImgBubble } from './ImgBubble.tsx'
import { LocationBubble } from './LocationBubble.tsx'
import type { PictureLoader } from './PictureLoader.ts'
import { UploadProgressRing } from './UploadProgressRing.tsx'
import { VideoBubble } from './VideoBubble.tsx'

// Must come before the tests run, as texts and button names are looked up in Chinese.
setLocale('zh')

const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
/**
 * Can't be drawn, so the image reports an error and the loader is told to forget the address.
 */
const broken = 'data:image/png;base64,bm90aGluZw=='
const nothing = () => {}

test.each([
  ['not', '0 B', '未下载'],
  ['downloaded', '0 B', '已下载'],
  ['downloading', '0 B · 下载中 7%', '下载中 7%'],
  ['uploading', '0 B · 上传中 7%', '上传中 7%'],
  ['expired', '0 B · 已过期', '已过期 · 服务器已不再保留'],
] as const)('the card of a file: %s', async (state, meta, line) => {
  const { container } = await render(
    <FileCard name="a.pdf" size={0} state={state} pct={7} onOpen={nothing} />,
  )
  // toContain compares whole texts here, so some span must hold exactly the expected words and no
  // more.
  const texts = [...container.querySelectorAll('span')].map(({ textContent }) => textContent)
  expect(texts).toContain(meta)
  expect(texts).toContain(line)
})

test('a caption stands in for a file at rest, never for what is happening to it', async () => {
  const onOpen = vi.fn()
  const onCancel = vi.fn()
  const card = { name: 'a.pdf', size: 9, caption: '在电脑上', onOpen, onCancel }
  const { rerender } = await render(<FileCard {...card} state="not" />)
  await expect.element(page.getByText('在电脑上')).toBeVisible()
  await rerender(<FileCard {...card} state="downloading" />)
  await expect.element(page.getByText('在电脑上')).not.toBeInTheDocument()
  await page.getByRole('button', { name: '取消' }).click()
  // The click on cancel must not reach the card, which would count as opening the file.
  expect([onCancel.mock.calls.length, onOpen.mock.calls.length]).toEqual([1, 0])
})

test('a picture that is too large to draw is a file', async () => {
  // Yielding nothing makes the fetch fail, and only after a failure does the bubble ask isHuge and
  // show the file.
  const giant = { key: 'a', load: async () => undefined, isHuge: () => true }
  await render(<ImgBubble picture={giant} name="山.jpg" file={<button type="button">保存 山.jpg</button>} />)
  await expect.element(page.getByRole('button', { name: '保存 山.jpg' })).toBeVisible()
})

test('a broken picture is fetched anew twice, then named; an outage that ends gives it another chance', async () => {
  let retry = nothing
  // Read anew at each load, so the test can mend the picture later by changing this variable.
  let address = broken
  const picture = {
    key: 'a',
    load: vi.fn(async () => address),
    forget: vi.fn(),
    onChance: (again: () => void) => {
      retry = again
      return nothing
    },
  } satisfies PictureLoader
  await render(<ImgBubble picture={picture} name="山.jpg" />)
  await expect.element(page.getByText('山.jpg')).toBeVisible()
  // The first fetch and two reloads, each ending in an image error that calls forget. At the third
  // error two reloads are already counted, so the bubble gives up and shows the name.
  expect([picture.load.mock.calls.length, picture.forget.mock.calls.length]).toEqual([3, 3])
  address = dot
  // Clears the failure and raises the load count, which starts a fourth fetch; that one gets the
  // address that can be drawn.
  retry()
  await expect.element(page.getByRole('img', { name: '山.jpg' })).toHaveAttribute('src', dot)
})

test('a picture whose outage ends while it is still being asked for is asked for once more', async () => {
  let retry = nothing
  let fail = (_: Error) => {}
  // A first fetch whose end the test decides, so that the chance can come before the failure.
  const lost = new Promise<string>((_, reject) => {
    fail = reject
  })
  const picture = {
    key: 'a',
    load: vi.fn(async () => dot).mockReturnValueOnce(lost),
    onChance: (again: () => void) => {
      retry = again
      return nothing
    },
  } satisfies PictureLoader
  await render(<ImgBubble picture={picture} name="山.jpg" />)
  // The retry has to arrive while this fetch is under way. It is then only noted, and the failure
  // that follows leads to a second load instead of the broken mark.
  await expect.poll(() => picture.load.mock.calls.length).toBe(1)
  retry()
  fail(new Error('timed out'))
  await expect.element(page.getByRole('img', { name: '山.jpg' })).toHaveAttribute('src', dot)
})

test('a known picture shows at once and opens with its address', async () => {
  const onOpen = vi.fn()
  // Stays unused, because the known address is there from the first drawing on.
  const load = vi.fn()
  await render(<ImgBubble picture={{ key: 'a', known: () => dot, load }} name="山.jpg" onOpen={onOpen} />)
  await page.getByRole('button').click()
  expect(onOpen.mock.calls).toEqual([[dot, 'image/jpeg']])
  expect(load).not.toHaveBeenCalled()
})

test('a video without a picture of its own gets one made, and tells its length', async () => {
  // The hook waits for this one to fail before it takes a picture out of the video.
  const lost: PictureLoader = { key: 'poster', load: async () => undefined }
  const made = vi.fn(async () => ({ url: dot, meta: { durationMs: 18_000 } }))
  const makePoster = { key: 'a', load: made, forget: vi.fn() }
  // With no poster and no dimensions the bubble is a line of text, where "视频" fills the place of
  // the unknown length.
  const { rerender } = await render(<VideoBubble name="a.mp4" size={1} onOpen={nothing} />)
  await expect.element(page.getByRole('button')).toHaveTextContent('视频 · 1 B')
  await rerender(<VideoBubble name="a.mp4" size={1} poster={lost} makePoster={makePoster} onOpen={nothing} />)
  await expect.element(page.getByText('0:18')).toBeVisible()

  // One that can't be drawn isn't made over and over again.
  made.mockResolvedValue({ url: broken, meta: { durationMs: 19_000 } })
  // The new key makes the hook drop what it had made for "a". The spies are shared between both
  // makers, so the counts below cover both.
  const worse = { ...makePoster, key: 'b' }
  await rerender(<VideoBubble name="a.mp4" size={1} poster={lost} makePoster={worse} onOpen={nothing} />)
  await expect.poll(() => makePoster.forget.mock.calls.length).toBe(1)
  await expect.poll(() => document.querySelector('img')).toBeNull()
  // One load for each key and a single forget: once a made picture is marked as broken, no other
  // is made for that key.
  expect([made.mock.calls.length, makePoster.forget.mock.calls.length]).toEqual([2, 1])
})

test('the map of a place is fetched once that comes into sight', async () => {
  const map = { key: 'map', load: vi.fn(async () => dot) }
  await render(
    <div data-testid="chat" style={{ height: 300, overflow: 'auto' }}>
      <div style={{ height: 3000 }} />
      <LocationBubble
        place={{ lat: 30.2, lng: 120.1, name: '断桥', address: '北山街' }}
        map={map}
        onOpen={nothing}
      />
    </div>,
  )
  // The browser tells what is in sight with the next frame.
  for (let frames = 0; frames < 3; frames++) await new Promise(requestAnimationFrame)
  // The card lies 3000 px down in a box 300 px high, so it is out of sight until the scroll below.
  expect(map.load).not.toHaveBeenCalled()
  page.getByRole('button', { name: '查看位置 · 断桥 · 北山街' }).element().scrollIntoView()
  await expect.poll(() => map.load).toHaveBeenCalledTimes(1)
})

// 99.7 rounds to 100 and is held at 99. NaN and a missing value both count as unknown, which
// leaves out aria-valuenow and the percentage. On a mark the phase is only in the label, so "40%"
// is the whole text.
test.each([
  [{ pct: 99.7 }, '发送中', '99', '99%'],
  [{ pct: Number.NaN, phase: 'cloud' }, '从 iCloud 下载', null, '从 iCloud 下载'],
  [{ phase: 'transcode' }, '视频转码中', null, '视频转码中'],
  [{ pct: 40, phase: 'transcode', isOnMark: true }, '视频转码中', '40', '40%'],
])('the ring over what is being sent: %o', async (props, name, value, text) => {
  await render(<UploadProgressRing {...props} />)
  const ring = page.getByRole('progressbar', { name }).element()
  expect(ring.getAttribute('aria-valuenow')).toBe(value)
  expect(ring.textContent).toBe(text)
})
