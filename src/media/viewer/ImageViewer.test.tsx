/*
 * Drives the viewer in a real browser through keys, touches, right clicks and Back. `Message`
 * stands in for a chat message: it holds the index of the open picture, opens the viewer at the
 * first one and counts the taps that reach it. The three painted pictures are shared by all tests,
 * and their sizes matter: one wide, one tall, one far longer than a screen. Tests override single
 * props of the viewer to reach drafts, originals, broken files and older pictures.
 */
import { useState } from 'react'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { dispatchBack } from '#ui/layers/back.ts'
import { paint } from '../gallery/paint.ts'
import { ImageViewerPortal, type ImageViewerProps } from './ImageViewer.tsx'
import type { PictureSource } from './picture/keepPicture.ts'

// The tests find buttons and messages by their Chinese labels.
setLocale('zh')

const addresses: string[] = []
beforeAll(async () => {
  for (const [width, height] of [
    [400, 300],
    [300, 400],
    [300, 5000],
  ]) {
    addresses.push(URL.createObjectURL(await paint(width!, height!, addresses.length)))
  }
})
afterEach(() => vi.restoreAllMocks())

const viewer = page.getByRole('dialog', { name: '预览' })
const shownAddress = () => viewer.getByRole('img', { name: '图片' }).element().getAttribute('src')

/** A message that opens its pictures, and hears every tap on itself. */
function Message({ onTap = () => {}, ...props }: Partial<ImageViewerProps> & { onTap?: () => void }) {
  // Undefined means closed. Paging and closing both go through this one value, so a page turned
  // after closing would open the viewer again.
  const [index, setIndex] = useState<number>()
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: stands for a message
    <div onClick={onTap} onPointerDown={onTap}>
      <button type="button" onClick={() => setIndex(0)}>
        打开
      </button>
      {index !== undefined && (
        <ImageViewerPortal
          src={addresses[index]!}
          mediaType="image/jpeg"
          page={{ index, count: addresses.length }}
          srcAt={(at) => addresses[at]}
          onPage={(step) => setIndex(index + step)}
          onClose={() => setIndex(undefined)}
          {...props}
        />
      )}
    </div>
  )
}

const button = page.getByRole('button', { name: '打开' })
const pass = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** One finger on the picture, from (x, y) on its way, as a phone tells it. */
async function swipe(dx: number, dy: number, ms = 120) {
  // Events go to whatever lies at the middle of the screen when the swipe starts, and stay with
  // that element as real touches do.
  const target = document.elementFromPoint(195, 400)!
  const tell = (type: string, part: number) => {
    const touch = new Touch({ identifier: 1, target, clientX: 195 + dx * part, clientY: 400 + dy * part })
    // A finger that has lifted is no longer among `touches`, only in `changedTouches`.
    const touches = type === 'touchend' ? [] : [touch]
    target.dispatchEvent(
      new TouchEvent(type, { bubbles: true, cancelable: true, touches, changedTouches: [touch] }),
    )
  }
  tell('touchstart', 0)
  for (let step = 1; step <= 6; step++) {
    // Six spaced steps give the movement a speed: 150 px in 120 ms is a flick, 72 px in 600 ms a
    // slow drag.
    await pass(ms / 6)
    tell('touchmove', step / 6)
  }
  tell('touchend', 1)
}

test('keys turn the pages; Escape closes and gives the focus back; the message hears none of it', async () => {
  const onTap = vi.fn()
  await render(<Message onTap={onTap} />)
  await button.click()
  // The click that opened the viewer did pass through the message; only what comes after it
  // counts.
  onTap.mockClear()
  await expect.element(viewer).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(viewer.getByText('2/3')).toBeVisible()
  expect(shownAddress()).toBe(addresses[1])
  // At once, since a press that a busy machine draws out opens the actions.
  for (const type of ['pointerdown', 'pointerup', 'click']) {
    viewer.element().dispatchEvent(new PointerEvent(type, { bubbles: true }))
  }
  await userEvent.keyboard('{ArrowLeft}')
  // Holds the page turn in the middle, so that Escape surely comes before it ends.
  const turning = viewer.element().getAnimations({ subtree: true })
  for (const glide of turning) glide.pause()
  await userEvent.keyboard('{Escape}')
  await expect.element(viewer).not.toBeInTheDocument()
  await expect.element(button).toHaveFocus()
  // The page that was on its way arrives nowhere.
  for (const glide of turning) {
    // The finish event comes later than the call of `finish`, so it is awaited before looking
    // whether the viewer has come back.
    const arrival = new Promise((resolve) => glide.addEventListener('finish', resolve))
    glide.finish()
    await arrival
  }
  await expect.element(viewer).not.toBeInTheDocument()
  expect(onTap).not.toHaveBeenCalled()
})

test('a finger turns the page, asks for older pictures before the first, and pulls the viewer away', async () => {
  const onLoadOlder = vi.fn()
  await render(<Message hasOlder onLoadOlder={onLoadOlder} />)
  await button.click()
  await expect.element(viewer.getByText('1/3+')).toBeVisible()
  await swipe(150, 0)
  // On the first page a swipe to the right has no page to turn to and asks for older pictures
  // instead, once per swipe.
  expect(onLoadOlder).toHaveBeenCalledTimes(1)
  await swipe(-150, 10)
  await expect.element(viewer.getByText('2/3+')).toBeVisible()
  // Slowly, but from its first step on further than a finger that rests.
  await swipe(0, 72, 600)
  // Gives a wrong closing the time to show. This pull was slow and 72 px long; the next one goes
  // 160 px in 120 ms and does close.
  await pass(400)
  await expect.element(viewer).toBeVisible()
  await swipe(10, 160)
  await expect.element(viewer).not.toBeInTheDocument()
})

test('a long press opens the actions; Back closes these first', async () => {
  const onForward = vi.fn()
  await render(<Message onForward={onForward} />)
  await button.click()
  // A right click raises the same context menu event as a long press on many phones.
  await userEvent.click(viewer, { button: 'right' })
  const sheet = page.getByRole('dialog', { name: '更多操作' })
  await expect.element(sheet.getByRole('button', { name: '保存' })).toBeVisible()
  // No `onReport` was given, and an action without a handler isn't offered.
  await expect.element(sheet.getByRole('button', { name: '举报' })).not.toBeInTheDocument()
  dispatchBack()
  await expect.element(sheet).not.toBeInTheDocument()
  await userEvent.click(viewer, { button: 'right' })
  await sheet.getByRole('button', { name: '转发' }).click()
  expect(onForward).toHaveBeenCalledTimes(1)
  // One Back is enough here, so choosing an action must have closed the sheet already.
  dispatchBack()
  await expect.element(viewer).not.toBeInTheDocument()
})

test('a picture that was seen before is there with the first frame of the viewer', async () => {
  const src = URL.createObjectURL(await paint(200, 100, 3))
  const onLoad = vi.fn()
  await render(
    <>
      <GivenPicture src={src} alt="" onLoad={onLoad} />
      <Message src={src} />
    </>,
  )
  // The viewer may open only after the picture has loaded once, or this would test nothing.
  await expect.poll(() => onLoad).toHaveBeenCalled()
  ;(button.element() as HTMLElement).click()
  // A single microtask and no polling: the address must be there at once, not after some loading
  // step.
  await Promise.resolve()
  expect(shownAddress()).toBe(src)
})

test('neither a better version nor older pictures before it end what fingers did to a picture', async () => {
  const { rerender } = await render(<Message src={addresses[0]!} imageKey="one" />)
  await button.click()
  await userEvent.keyboard('+')
  const scale = () => viewer.getByRole('img', { name: '图片' }).element().getBoundingClientRect().width
  // The screen is about 390 px wide, so more than 500 means that the zoom has taken hold.
  await expect.poll(scale).toBeGreaterThan(500)
  // Five older pictures move the same one from first to sixth. Only `imageKey` still tells that it
  // is the same, and so the zoom must stay.
  const older = { index: 5, count: 8 }
  await rerender(<Message src={addresses[1]!} imageKey="one" page={older} />)
  await vi.waitFor(() => expect(shownAddress()).toBe(addresses[1]))
  await expect.element(viewer.getByText('6/8')).toBeVisible()
  // A reset would come shortly after the new address, so the width is measured a little later;
  // above 400 is still wider than the screen.
  await pass(50)
  expect(scale()).toBeGreaterThan(400)
})

test('a picture of any length scrolls, cut into bands', async () => {
  await render(<Message src={addresses[2]!} />)
  await button.click()
  // The 5000 px of height are spread over three images within the current page.
  await vi.waitFor(() => expect(viewer.element().querySelectorAll('[data-step="0"] img')).toHaveLength(3))
  const column = viewer.element().querySelector('[data-long]')!
  // Fitted to a width of 390 the picture is 390 × 5000 / 300 = 6500 px high; the -1 allows a
  // difference of less than 5 px.
  expect(column.scrollHeight).toBeCloseTo((390 * 5000) / 300, -1)
})

test('what is saved is the whole picture, however long that takes', async () => {
  const saved: string[] = []
  // Saving ends in a click on a link; this records its address and keeps the browser from really
  // downloading.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.href)
  })
  let arrive = () => {}
  // Resolved by hand, to look at the viewer while the original is still on its way.
  const original = new Promise<PictureSource>((resolve) => {
    arrive = () => resolve({ src: addresses[0]!, mediaType: 'image/jpeg' })
  })
  await render(<Message src={addresses[1]!} original={() => original} />)
  await button.click()
  await viewer.getByRole('button', { name: '保存' }).click()
  await pass(100)
  // The shown picture must not be saved in place of the one that is awaited.
  expect(saved).toEqual([])
  // Nothing is passed over in silence that is asked for meanwhile.
  await userEvent.click(viewer, { button: 'right' })
  const sheet = page.getByRole('dialog', { name: '更多操作' })
  await expect.element(sheet.getByRole('button', { name: '保存' })).toBeDisabled()
  arrive()
  await expect.element(sheet.getByRole('button', { name: '保存' })).toBeEnabled()
  await vi.waitFor(() => expect(saved).toHaveLength(1))
  // The shown picture is 300 × 400 and the original 400 × 300, so the sides tell which one was
  // saved.
  const { width, height } = await createImageBitmap(await (await fetch(saved[0]!)).blob())
  expect([width, height]).toEqual([400, 300])
})

test('a picture that would take gigabytes counts as broken', async () => {
  // A few bytes of text, but 20000 × 20000 pixels at 4 bytes each are 1.6 GB once drawn.
  const giant = '<svg xmlns="http://www.w3.org/2000/svg" width="20000" height="20000"/>'
  await render(<Message src={URL.createObjectURL(new Blob([giant], { type: 'image/svg+xml' }))} />)
  await button.click()
  await expect.element(viewer.getByText('读取图片失败')).toBeVisible()
})

test('a broken picture says so, and a script in a drawing never runs', async () => {
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg"><script>document.title = "ran"</script></svg>'
  const address = (text: string, type: string) => URL.createObjectURL(new Blob([text], { type }))
  const { rerender } = await render(<Message src={address('nothing', 'image/png')} imageKey="a" />)
  await button.click()
  await expect.element(viewer.getByText('读取图片失败')).toBeVisible()
  // A new key makes it another picture, so the failure of the one before must not stick to it.
  await rerender(<Message src={address(drawing, 'image/svg+xml')} imageKey="b" />)
  await expect.element(viewer.getByRole('img', { name: '图片' })).toBeVisible()
  expect(document.title).not.toBe('ran')
})

test('a draft is read in full, and its address released with the viewer', async () => {
  // Both spies still call the real functions and only record addresses.
  const made = vi.spyOn(URL, 'createObjectURL')
  const released = vi.spyOn(URL, 'revokeObjectURL')
  // Given as undefined, `page` overrides the set that `Message` passes, so the draft stands alone.
  await render(<Message src="" page={undefined} draft={{ source: await paint(200, 300) }} />)
  await button.click()
  await vi.waitFor(() => expect(shownAddress()).toMatch(/^blob:/))
  await userEvent.keyboard('{Escape}')
  await expect.element(viewer).not.toBeInTheDocument()
  // What an earlier test saved may be released meanwhile, too.
  const drafts = made.mock.results.map(({ value }) => value)
  // Each address made since the spies began must be among the released ones; further ones do no
  // harm.
  expect(released.mock.calls.flat()).toEqual(expect.arrayContaining(drafts))
})

test('a draft that cannot be read tells why, over the small picture there is', async () => {
  const source = { readFile: async () => ({ ok: false as const, reason: 'gone' }) }
  await render(<Message draft={{ source }} />)
  await button.click()
  await expect.element(viewer.getByText('有 1 张照片已经不在相册里了')).toBeVisible()
  // With an error and no draft picture, the viewer falls back to the address it was given.
  expect(shownAddress()).toBe(addresses[0])
})

test('a picture that can’t be fetched says so', async () => {
  // `srcAt` has to return nothing as well, since the viewer turns to it when `src` is empty.
  await render(<Message src="" srcAt={() => undefined} failed />)
  await button.click()
  await expect.element(viewer.getByText('读取图片失败')).toBeVisible()
})
