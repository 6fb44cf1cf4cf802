/*
 * Drives Crop directly with finger positions and checks the zoom, offset or cut that comes out. It
 * then renders AvatarCropper in a browser to check the JPEG it hands over, what it keeps while
 * hidden and how it refuses a file. The tests of Crop share one frame and one wide picture, and
 * each makes its own Crop because gestures change it.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { dispatchBack } from '#ui/layers/back.ts'
import { PaneShown } from '#ui/layers/PaneShown.tsx'
import { colorAt, testPicture } from '../testFaces.ts'
import { AvatarCropper } from './AvatarCropper.tsx'
import { Crop } from './Crop.ts'

/**
 * The height decides the scale: 300 / 800 = 0.375 is more than 300 / 1600. The picture thus covers
 * 600 by 300, can move 150 to either side, and 300 on the screen are 800 of its pixels.
 */
const frame = { width: 300, height: 300 }
const wide = { width: 1600, height: 800 }
const at = (x: number, y: number) => ({ x, y })

test('a wide picture fills the frame and moves sideways only', () => {
  const crop = new Crop(frame, wide)
  expect(crop.cut()).toEqual({ x: 400, y: 0, width: 800, height: 800 })
  crop.down(1, at(0, 0))
  crop.move(1, at(1000, 50))
  crop.up(1, 0)
  expect(crop.cut()).toEqual({ x: 0, y: 0, width: 800, height: 800 })
})

// The distance doubles from 100 to 200, so the zoom is 2. Enlarging around the old middle, 100,
// gives x = -100, and the middle's way to 150 adds 50.
test('two fingers enlarge around what lies between them, four times at most', () => {
  const crop = new Crop(frame, wide)
  crop.down(1, at(50, 0))
  crop.down(2, at(150, 0))
  crop.move(2, at(250, 0))
  expect(crop.snapshot()).toMatchObject({ zoom: 2, x: -50, y: 0 })
  crop.move(2, at(9999, 0))
  expect(crop.snapshot().zoom).toBe(4)
  crop.up(2, 0)
  // The finger that stays goes on from its own last point, 50, so going to 40 moves the picture by
  // 10 without a jump.
  const { x } = crop.snapshot()
  crop.move(1, at(40, 0))
  expect(crop.snapshot().x).toBe(x - 10)
})

// The tap at 301 is 1 ms too late and the one at 400 is 50 away, beyond the reach of 40. Each
// still counts as a first tap for the next.
test('a double tap enlarges to twice the size, and back', () => {
  const crop = new Crop(frame, wide)
  const tap = (time: number, x = 0) => {
    crop.down(1, at(x, 0))
    crop.up(1, time)
  }
  tap(0)
  tap(301)
  tap(400, 50)
  expect(crop.snapshot().zoom).toBe(1)
  tap(500, 50)
  expect(crop.snapshot()).toMatchObject({ zoom: 2, glides: true })
  tap(900)
  tap(1000)
  expect(crop.snapshot().zoom).toBe(1)
})

test('a turned screen shows the same part', () => {
  const crop = new Crop(frame, wide)
  crop.down(1, at(0, 0))
  crop.move(1, at(60, 0))
  const before = crop.cut()
  crop.resize({ width: 440, height: 440 })
  expect(crop.cut().x).toBeCloseTo(before.x)
})

test('the chosen part becomes a small picture', async () => {
  const done = vi.fn()
  const page = await render(
    <AvatarCropper file={await testPicture('blue', 60, 20)} onDone={done} onCancel={() => {}} />,
  )
  const ok = page.getByRole('button', { name: '确定' })
  await expect.element(ok).toBeEnabled()
  await ok.click()
  await expect.poll(() => done.mock.calls.length).toBe(1)
  const picture: Blob = done.mock.calls[0]![0]
  const { height, width } = await createImageBitmap(picture)
  expect([picture.type, width, height, await colorAt(picture)]).toEqual(['image/jpeg', 256, 256, 'blue'])
})

test('a look at another room leaves the chosen part and its way to the relay as they are', async () => {
  // A promise that never settles keeps the cropper sending until the test ends.
  const done = vi.fn(() => new Promise<void>(() => {}))
  const cancelled = vi.fn()
  const file = await testPicture('blue', 60, 20)
  const inRoom = (isShown: boolean) => (
    <PaneShown value={isShown}>
      <AvatarCropper file={file} onDone={done} onCancel={cancelled} />
    </PaneShown>
  )
  const page = await render(inRoom(true))
  const ok = page.getByRole('button', { name: '确定' })
  await expect.element(ok).toBeEnabled()
  const picture = () => document.querySelector<HTMLElement>('[draggable="false"]')
  const touch = (type: string, pointerId: number, clientX: number) =>
    picture()!.dispatchEvent(new PointerEvent(type, { pointerId, clientX, bubbles: true }))
  touch('pointerdown', 1, 200)
  touch('pointermove', 1, 230)
  await expect.poll(() => picture()!.style.transform).toContain('translate(30px, 0px) scale(1)')
  await ok.click()
  await expect.poll(() => done.mock.calls.length).toBe(1)
  await expect.element(page.getByRole('button', { name: '取消' })).toBeDisabled()
  dispatchBack()
  expect(cancelled).not.toHaveBeenCalled()

  await page.rerender(inRoom(false))
  await expect.poll(() => picture()!.checkVisibility()).toBe(false)
  await page.rerender(inRoom(true))
  await expect.poll(() => picture()?.style.transform).toContain('translate(30px, 0px) scale(1)')
  // The button is disabled, so the click has to be forced.
  await ok.click({ force: true })
  expect(done).toHaveBeenCalledTimes(1)
  // Finger 1 was never lifted. Were it still counted, this would be a pinch whose middle moves by
  // 10, giving 40px instead of 50px.
  touch('pointerdown', 2, 100)
  touch('pointermove', 2, 120)
  await expect.poll(() => picture()!.style.transform).toContain('translate(50px, 0px) scale(1)')
})

test('what is no picture says so', async () => {
  const page = await render(<AvatarCropper file={new Blob(['x'])} onDone={() => {}} onCancel={() => {}} />)
  await expect.element(page.getByRole('alert')).toHaveTextContent(/图片格式不支持/)
  await expect.element(page.getByRole('button', { name: '确定' })).toBeDisabled()
})
