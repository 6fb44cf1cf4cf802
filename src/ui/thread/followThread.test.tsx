/*
 * Runs `followThread` together with `ThreadPosition` in a real browser layout, since what counts
 * is where elements end up on the screen. Each test builds a thread that stands at its end, makes
 * it grow above or below some words or a field, and then measures how far the end is or whether
 * the element has moved. Sizes are observed and scrolls told asynchronously, so the tests wait for
 * frames between a change and its check.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { LongText } from '../texts/LongText.tsx'
import { followThread } from './followThread.ts'
import { ThreadPosition } from './ThreadPosition.ts'

const tr = (text: string) => text
/**
 * Size observers run after the frame callbacks, once the layout is done. The second callback
 * therefore comes after the observers of the first frame; a single frame would resolve too early.
 */
const nextFrames = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))

/** A thread that is read at its end, with a folded message as the last one. */
async function thread() {
  const { container } = await render(
    <div>
      <div data-thread style={{ height: 400, overflowY: 'auto', overflowAnchor: 'none' }}>
        <div data-content>
          <div style={{ height: 2000 }} />
          <p data-words>first words</p>
          <LongText text={'a line\n'.repeat(200)} tr={tr} />
        </div>
      </div>
      <textarea aria-label="composer" />
    </div>,
  )
  const find = <Kind extends HTMLElement>(selector: string) => container.querySelector<Kind>(selector)!
  const scroller = find('[data-thread]')
  const composer = find<HTMLTextAreaElement>('textarea')
  // However long a busy machine takes, no time goes by.
  const position = new ThreadPosition(() => 0)
  const stop = followThread({ scroller, content: find('[data-content]'), composer }, position)
  position.scrollToBottom()
  await nextFrames()
  // The height is counted from the first 2000 px, not from the last call: `grow(300)` and then
  // `grow(600)` add 300 px each. It lies above the words, so it pushes them down.
  const grow = async (px: number) => {
    find('[data-content] > div').style.height = `${2000 + px}px`
    await nextFrames()
  }
  // Each call adds another element below the words, which changes the distance to the end but not
  // the place of the words.
  const append = async (px: number) => {
    find('[data-words]').after(Object.assign(document.createElement('div'), { style: `height: ${px}px` }))
    await nextFrames()
  }
  const toEnd = () => scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop
  return { scroller, composer, position, find, grow, append, toEnd, stop }
}

/** One finger on an element, which may have gone from the page meanwhile. */
function touch(target: Element, type: string, clientY = 0) {
  const finger = new Touch({ identifier: 1, target, clientY })
  // A lifted finger is no longer among the touches, only among the changed ones. `hearTouch` takes
  // empty `targetTouches` as the end.
  const touches = type === 'touchend' ? [] : [finger]
  target.dispatchEvent(
    new TouchEvent(type, { bubbles: true, touches, targetTouches: touches, changedTouches: [finger] }),
  )
}

let stop = () => {}
// Vitest calls the function that `beforeEach` returns after the test. It reads `stop` only then,
// and so ends the follower that the test has set last.
beforeEach(() => () => stop())

test('a finger on words that are drawn anew doesn’t end the following', async () => {
  const t = await thread()
  stop = t.stop
  const words = t.find('[data-words]')
  touch(words, 'touchstart')
  const fresh = words.cloneNode(true)
  words.replaceWith(fresh)
  await t.grow(300)
  expect(t.toEnd()).toBeGreaterThan(200)
  // The replaced words are out of the page, so this event doesn't bubble to the scroller. Only the
  // listener that `hearTouch` put on the element itself hears it.
  touch(words, 'touchend')
  await nextFrames()
  expect(t.toEnd()).toBeLessThan(1)
  await t.grow(600)
  expect(t.toEnd()).toBeLessThan(1)
})

/**
 * `followThread` takes `pointerdown` from a mouse only and hears fingers through touch events, so
 * each press has to send its own kind.
 */
const press = {
  'a mouse': (target: EventTarget, isDown: boolean) =>
    target.dispatchEvent(
      new PointerEvent(isDown ? 'pointerdown' : 'pointerup', { bubbles: true, pointerType: 'mouse' }),
    ),
  'a finger': (target: Element, isDown: boolean) => touch(target, isDown ? 'touchstart' : 'touchend'),
}

test.each(Object.entries(press))('what %s presses stays under it, whatever comes in', async (_, press) => {
  const t = await thread()
  stop = t.stop
  const words = t.find('[data-words]')
  const { top } = words.getBoundingClientRect()
  press(words, true)
  await t.grow(300)
  await t.append(500)
  // The 300 px above the words were made up for by scrolling as far, and the 500 px below them
  // needed nothing. The end is now 500 px away.
  expect(Math.abs(words.getBoundingClientRect().top - top)).toBeLessThan(1)
  press(words, false)
  // The release is passed to the position only in the next frame, so the thread isn't at its end
  // right away.
  await nextFrames()
  expect(t.toEnd()).toBeLessThan(1)
})

test('it stays there when more comes in before the browser tells of the first scrolling', async () => {
  const t = await thread()
  stop = t.stop
  const words = t.find('[data-words]')
  const { top } = words.getBoundingClientRect()
  press['a mouse'](words, true)
  // The first putting back sets off this scroll event. A capturing listener runs before the one of
  // `followThread`, so the thread has grown again when that one looks. If it measured the words
  // anew there, it would take their pushed place for the right one; it doesn't, because
  // `scrollTop` still equals `held.scrolled`.
  t.scroller.addEventListener('scroll', () => void t.grow(600), { once: true, capture: true })
  await t.grow(300)
  await nextFrames()
  expect(t.scroller.scrollHeight).toBeGreaterThan(2600)
  expect(Math.abs(words.getBoundingClientRect().top - top)).toBeLessThan(1)
})

test('it stays there also where a row above keeps the reader’s place, unless it is hidden', async () => {
  const t = await thread()
  t.stop()
  const { scroller, composer, position, find } = t
  // The only row is the content as a whole. Its top doesn't move when something grows inside it,
  // so the row's place alone wouldn't show that the words were pushed down.
  const offsetOf = () => find('[data-content]').getBoundingClientRect().top
  const rows = { offsetOf, firstVisibleSeqAnchor: () => ({ seq: 1, offset: offsetOf() }) }
  stop = followThread({ scroller, content: find('[data-content]'), composer, rows }, position)
  position.captureThreadAnchor()
  const words = find('[data-words]')
  const { top } = words.getBoundingClientRect()
  press['a mouse'](words, true)
  await t.grow(300)
  expect(Math.abs(words.getBoundingClientRect().top - top)).toBeLessThan(1)
  const { scrollTop } = scroller
  // A hidden element has no client rects and no longer counts as pressed. Only the row is left to
  // keep its place, and as its top hasn't moved, neither does the thread.
  words.style.display = 'none'
  await t.grow(600)
  expect(scroller.scrollTop).toBe(scrollTop)
})

test('words that are still selected far above the end don’t end the following', async () => {
  const t = await thread()
  stop = t.stop
  document.getSelection()!.selectAllChildren(t.find('[data-words]'))
  // With 1000 px below them the words are out of the 400 px box once the thread is at its end. A
  // selection out of sight is no longer in use.
  await t.append(1000)
  t.position.scrollToBottom()
  await nextFrames()
  await t.append(300)
  expect(t.toEnd()).toBeLessThan(1)
})

test('selected words stay where they are until somebody writes on below', async () => {
  const t = await thread()
  stop = t.stop
  const words = t.find('[data-words]')
  document.getSelection()!.selectAllChildren(words)
  const { top } = words.getBoundingClientRect()
  await t.append(300)
  expect(words.getBoundingClientRect().top).toBe(top)
  // `inUse` asks for the active field before the selection. The composer lies outside the
  // scroller, so nothing in the thread is in use, even if the words are still selected.
  t.composer.focus()
  t.position.scrollToBottom()
  await t.append(300)
  expect(t.toEnd()).toBeLessThan(1)
})

test('a mouse whose release nobody saw holds nothing once it moves', async () => {
  const t = await thread()
  stop = t.stop
  press['a mouse'](t.find('[data-words]'), true)
  window.dispatchEvent(new PointerEvent('pointermove', { pointerType: 'mouse', buttons: 1 }))
  await t.append(300)
  expect(t.toEnd()).toBeGreaterThan(200)
  // Without `buttons` the mouse is up, so `hearRelease` takes this move for the missed release;
  // the move before, with a button down, went on holding.
  window.dispatchEvent(new PointerEvent('pointermove', { pointerType: 'mouse' }))
  await nextFrames()
  expect(t.toEnd()).toBeLessThan(1)
})

test('a finger that pulls the thread down takes the reader away, also when its words are drawn anew', async () => {
  const t = await thread()
  stop = t.stop
  const words = t.find('[data-words]')
  touch(words, 'touchstart', 100)
  words.replaceWith(words.cloneNode(true))
  // From 100 to 160 the finger goes down, which pulls the thread towards its start.
  touch(words, 'touchmove', 160)
  expect(t.position.snapshot().away).toBe(true)
  touch(words, 'touchend')
  await t.grow(300)
  expect(t.toEnd()).toBeGreaterThan(200)
})

test('a message that the reader unfolds at the end stays where it is', async () => {
  const t = await thread()
  stop = t.stop
  const before = t.scroller.scrollTop
  t.find<HTMLButtonElement>('button').click()
  await expect.poll(t.toEnd).toBeGreaterThan(3000)
  await nextFrames()
  expect(t.scroller.scrollTop).toBe(before)
  expect(t.position.snapshot().canJump).toBe(true)
})

test('whoever was led to a row of a short thread, and writes then, has its end above the composer', async () => {
  const t = await thread()
  t.stop()
  const { scroller, composer, position, find } = t
  const content = find('[data-content]')
  const offsetOf = () => content.getBoundingClientRect().top
  const rows = { offsetOf, firstVisibleSeqAnchor: () => ({ seq: 1, offset: offsetOf() }) }
  // The box is now as high as its content: there is nothing to scroll, and the distance to the end
  // is 0 wherever the reader was led.
  scroller.style.height = `${scroller.scrollHeight}px`
  stop = followThread({ scroller, content, composer, rows }, position)
  position.showRow(1)
  await nextFrames()
  composer.focus()
  await t.append(100)
  expect([t.toEnd(), position.isFollowing]).toEqual([0, true])
})

test('touching the thread puts the keyboard away, touching a button in it doesn’t', async () => {
  const t = await thread()
  stop = t.stop
  t.composer.focus()
  touch(t.find('button'), 'touchstart')
  expect(document.activeElement).toBe(t.composer)
  touch(t.find('[data-words]'), 'touchstart')
  expect(document.activeElement).not.toBe(t.composer)
})

test('whoever writes in the thread keeps the field in place while a reply above it grows', async () => {
  const t = await thread()
  stop = t.stop
  const field = document.createElement('textarea')
  t.find('[data-words]').after(field)
  // A focused field in the thread stays in use even out of sight, so following has to wait for the
  // blur below.
  field.focus()
  await nextFrames()
  const { top } = field.getBoundingClientRect()
  await t.grow(300)
  expect(Math.abs(field.getBoundingClientRect().top - top)).toBeLessThan(1)
  field.blur()
  t.position.scrollToBottom()
  await t.grow(600)
  expect(t.toEnd()).toBeLessThan(1)
})

test('a field comes smoothly into view though the thread grows below it in that moment', async () => {
  const t = await thread()
  stop = t.stop
  const field = document.createElement('textarea')
  t.find('[data-words]').after(field)
  await nextFrames()
  // Without `preventScroll` the focus itself could bring the field into view at once, and no
  // smooth scrolling would be left to disturb.
  field.focus({ preventScroll: true })
  field.scrollIntoView({ block: 'end', behavior: 'smooth' })
  // This wakes the size observer in the middle of the scrolling. Setting `scrollTop` there, even
  // to its present value, would end it before the field has arrived.
  t.find('[data-content]').append(Object.assign(document.createElement('div'), { style: 'height: 50px' }))
  const bottomOf = (element: Element) => element.getBoundingClientRect().bottom
  await expect.poll(() => Math.abs(bottomOf(field) - bottomOf(t.scroller))).toBeLessThan(2)
})

test('the field stays there also where a row above keeps the reader’s place, until it is out of sight', async () => {
  const t = await thread()
  t.stop()
  const { scroller, composer, position, find } = t
  const offsetOf = () => find('[data-content]').getBoundingClientRect().top
  const rows = { offsetOf, firstVisibleSeqAnchor: () => ({ seq: 1, offset: offsetOf() }) }
  stop = followThread({ scroller, content: find('[data-content]'), composer, rows }, position)
  const field = document.createElement('textarea')
  find('[data-words]').after(field)
  field.focus()
  await nextFrames()
  position.captureThreadAnchor()
  const { top } = field.getBoundingClientRect()
  await t.grow(300)
  expect(Math.abs(field.getBoundingClientRect().top - top)).toBeLessThan(1)
  // The field lies more than 2000 px down, far out of the box. The scroll event notes that, so the
  // next 300 px above it aren't made up for.
  scroller.scrollTop = 100
  await nextFrames()
  await t.grow(600)
  expect(scroller.scrollTop).toBe(100)
})
