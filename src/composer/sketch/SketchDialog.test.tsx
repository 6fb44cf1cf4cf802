/*
 * Runs the sketch dialog in a browser, draws on its canvas with made-up pointer events and judges
 * it by its buttons, its callbacks and the pixels of the exported picture. The dialog opens under
 * one fixed draft key here, so a later `open` finds what an earlier one left in the store. That is
 * how the tests follow a drawing across unmounting, refusal, discarding and a slow search. The
 * store is emptied before each test, or drawings would leak from one into the next.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { keptSketches } from './keptSketches.ts'
import { SketchDialog } from './SketchDialog.tsx'

// Only a real finger can be held on to.
Element.prototype.setPointerCapture = () => {}

const onConfirm = vi.fn<(image: ImagePayload) => Promise<void>>()
const onClose = vi.fn()
beforeEach(async () => {
  onConfirm.mockReset().mockResolvedValue()
  onClose.mockReset()
  await keptSketches.clear()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })

async function open() {
  const screen = await render(<SketchDialog draftKey="lin|s" onConfirm={onConfirm} onClose={onClose} />)
  await expect.element(page.getByRole('dialog', { name: '打开画布' })).toBeVisible()
  return screen
}

/** Touches the paper at places from 0 to 1. */
function draw(...points: [x: number, y: number][]) {
  const paper = document.querySelector('canvas')!
  const box = paper.getBoundingClientRect()
  // The first place presses and the others move, so a single place makes a tap.
  points.forEach(([x, y], at) => {
    const place = { clientX: box.left + x * box.width, clientY: box.top + y * box.height }
    const type = at === 0 ? 'pointerdown' : 'pointermove'
    paper.dispatchEvent(new PointerEvent(type, { pointerId: 1, bubbles: true, ...place }))
  })
  paper.dispatchEvent(new PointerEvent('pointerup', { pointerId: 1, bubbles: true }))
}

async function pictureOf({ dataBase64 }: ImagePayload) {
  const bitmap = await createImageBitmap(await (await fetch(`data:image/png;base64,${dataBase64}`)).blob())
  const pen = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!
  pen.drawImage(bitmap, 0, 0)
  // The fourth byte, alpha, is cut off to compare plain red, green and blue.
  const at = (x: number, y: number) => [...pen.getImageData(x, y, 1, 1).data.slice(0, 3)]
  return { size: [bitmap.width, bitmap.height], at }
}

test('what is drawn becomes a picture on white paper', async () => {
  await open()
  await expect.element(button('确定')).toBeDisabled()
  await button('红色').click()
  draw([0.25, 0.5], [0.75, 0.5])
  await button('确定').click()
  await expect.poll(() => onConfirm.mock.calls.length).toBe(1)
  const { size, at } = await pictureOf(onConfirm.mock.calls[0]![0])
  // The line runs from x 320 to 960 at y 360. Being 4 px wide it covers the middle of the picture,
  // while 20 px below there is bare paper.
  expect([size, at(640, 360), at(640, 380)]).toEqual([
    [1280, 720],
    [0xff, 0x4d, 0x4d],
    [255, 255, 255],
  ])
})

test('a drawing outlives the page until it is handed over or thrown away', async () => {
  const first = await open()
  draw([0.25, 0.5], [0.75, 0.5])
  // Unmounting ends the keeper, which saves what is there without waiting for its rest to pass.
  await first.unmount()
  let again = await open()
  // The refusal skips the dialog's `forget`, so the drawing must still be in the store when the
  // page opens again.
  onConfirm.mockRejectedValueOnce(new Error('对话已切换，请重新打开画布'))
  await button('确定').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('对话已切换，请重新打开画布')
  await again.unmount()
  again = await open()
  await expect.element(button('确定')).toBeEnabled()
  await button('取消').click()
  await button('继续绘制').click()
  expect(onClose).not.toHaveBeenCalled()
  await button('取消').click()
  // This is what deletes the kept drawing, and so the last opening finds none.
  await button('放弃').click()
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  await again.unmount()
  await open()
  await expect.element(button('确定')).toBeDisabled()
})

test('a drawing that is found late comes onto the paper that is still empty, and outlives its closing', async () => {
  const first = await open()
  draw([0.25, 0.5], [0.75, 0.5])
  await first.unmount()
  // Taken before the spy replaces it, so that the delayed search can still read the real store.
  const { get } = keptSketches
  let find = () => {}
  const found = new Promise<void>((resolve) => (find = resolve))
  // The search hangs until `find` is called, so the dialog stops waiting and shows an empty paper.
  const search = vi.spyOn(keptSketches, 'get').mockImplementation((key) => found.then(() => get(key)))
  onTestFinished(() => void search.mockRestore())
  const early = await open()
  // An empty paper closes without a question, and must not delete the stored drawing it hasn't
  // found yet.
  await button('取消').click()
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  await early.unmount()
  await open()
  await expect.element(button('确定')).toBeDisabled()
  find()
  await expect.element(button('确定')).toBeEnabled()
})

test('a drawing that is found late replaces nothing that was drawn since', async () => {
  const first = await open()
  draw([0.25, 0.5], [0.75, 0.5])
  await first.unmount()
  // Read beforehand, because the new line will be saved under the same key and take its place.
  const earlier = await keptSketches.get('lin|s')
  expect(earlier).toBeDefined()
  let find = () => {}
  const found = new Promise<void>((resolve) => (find = resolve))
  const search = vi.spyOn(keptSketches, 'get').mockImplementation(() => found.then(() => earlier))
  onTestFinished(() => void search.mockRestore())
  await open()
  draw([0.25, 0.25], [0.75, 0.25])
  await expect.element(button('确定')).toBeEnabled()
  find()
  // Waits until the dialog has had the late answer; otherwise the check could pass before anything
  // was replaced.
  await search.mock.results[0]!.value
  await button('确定').click()
  await expect.poll(() => onConfirm.mock.calls.length).toBe(1)
  const { at, size } = await pictureOf(onConfirm.mock.calls[0]![0])
  const [width, height] = size as [number, number]
  // The earlier line went through the middle and the new one lies at a quarter of the height, so
  // white here means that the earlier one didn't come back.
  expect(at(width / 2, height / 2)).toEqual([255, 255, 255])
})

test('once a drawing was handed over, the next paper is empty', async () => {
  const first = await open()
  draw([0.25, 0.5], [0.75, 0.5])
  await button('确定').click()
  await expect.poll(() => onConfirm.mock.calls.length).toBe(1)
  await first.unmount()
  await open()
  await expect.element(button('确定')).toBeDisabled()
})

test('Back leaves the text first, then asks', async () => {
  await open()
  await button('Aa 文字').click()
  draw([0.3, 0.3])
  // The arrow key doesn't move the place of writing: the mark still lands at the end.
  await userEvent.keyboard('等 12 分钟{ArrowLeft}！')
  await expect.element(page.getByRole('textbox', { name: '输入文字' })).toHaveValue('等 12 分钟！')
  // The first Back is used up by the text, and it takes a second one to close.
  expect(dispatchBack()).toBe(true)
  await expect.element(button('取消输入')).not.toBeInTheDocument()
  dispatchBack()
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
})

test('keys edit, delete and undo the chosen text', async () => {
  await open()
  await button('Aa 文字').click()
  draw([0.3, 0.3])
  await userEvent.keyboard('等')
  // This tap just puts the text down and leaves nothing chosen. The next one lands about 13 px
  // right of and 22 px below where the text was begun, and chooses it.
  draw([0.9, 0.9])
  draw([0.31, 0.33])
  await expect.element(button('拖动调整字号')).toBeVisible()
  await userEvent.keyboard('{Delete}')
  await expect.element(button('确定')).toBeDisabled()
  await userEvent.keyboard('{Control>}z{/Control}')
  await expect.element(button('确定')).toBeEnabled()
})
