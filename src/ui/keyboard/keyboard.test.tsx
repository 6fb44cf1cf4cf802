import { afterEach, expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ManualClock } from '#platform/manualClock.ts'
import { getKeyboardState } from '../keyboard.ts'
import { betweenKeys } from './betweenKeys.ts'
import { keepFocusedFieldVisible } from './focusedField.ts'
import { watchFrameFocus } from './nativeKeyboard.ts'
import { trackKeyboardViewport } from './trackViewport.ts'

class FakeViewport extends EventTarget {
  width = innerWidth
  height = innerHeight
  offsetTop = 0
  scale = 1

  /**
   * Takes the pixels hidden at the bottom, not the new height: `resize(300)` opens a keyboard of
   * 300 px, `resize(0)` closes it.
   */
  resize(hidden: number) {
    this.height = innerHeight - hidden
    this.dispatchEvent(new Event('resize'))
  }
}

const root = document.documentElement
const fakeViewport = () => new FakeViewport() as FakeViewport & VisualViewport

/**
 * Emptied by `splice` after each test, even a failed one. A tracker left running would go on
 * changing the root and the focus in the next test.
 */
const undo: (() => void)[] = []
afterEach(() => {
  for (const stop of undo.splice(0)) stop()
  root.classList.remove('ios-native')
})

test('whoever types is served first: what can wait follows a letter, or the last one', async () => {
  const done: string[] = []
  const press = () => document.body.dispatchEvent(new Event('input', { bubbles: true }))
  const frames = async (count: number) => {
    for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame)
  }
  press()
  betweenKeys(() => done.push('after the first letter'))
  expect(done).toEqual([])
  await expect.poll(() => done).toEqual(['after the first letter'])
  // The first letter is on the screen now, so this job waits for the next input or for the rest of
  // the 400 ms.
  betweenKeys(() => done.push('after the second'))
  betweenKeys(() => done.push('called off'))()
  // Two frames are far shorter than the typing pause, so neither the second job nor the cancelled
  // one may have run.
  await frames(2)
  expect(done).toHaveLength(1)
  press()
  await expect.poll(() => done.slice(1)).toEqual(['after the second'])
  // No key follows, so here the timer lets the job go.
  betweenKeys(() => done.push('after the last'))
  await expect.poll(() => done.slice(2)).toEqual(['after the last'])
})

test('the root element and the state follow the keyboard, and a field left behind loses its focus', async () => {
  const viewport = fakeViewport()
  const clock = new ManualClock()
  const stop = trackKeyboardViewport(viewport, clock)
  undo.push(stop)
  const screen = await render(<input aria-label="名字" />)
  const field = screen.getByLabelText('名字').element() as HTMLInputElement
  field.focus()
  viewport.resize(300)
  expect(root.classList).toContain('kb-up')
  expect(root.style.getPropertyValue('--kb')).toBe('300px')

  // 260 is below the remembered 300, so the live height changes at once and the remembered one
  // only after 160 ms without another update.
  viewport.resize(260)
  expect(getKeyboardState()).toEqual({ open: true, liveHeight: 260, rememberedHeight: 300 })
  await clock.advance(159)
  expect(getKeyboardState().rememberedHeight).toBe(300)
  // The updates scheduled at 0, 50 and 150 ms after opening each restart that wait, so the lower
  // height is taken over at 310 ms.
  await clock.advance(1200)
  expect(getKeyboardState().rememberedHeight).toBe(260)

  viewport.resize(0)
  expect(document.activeElement).toBe(document.body)
  expect(root.classList).not.toContain('kb-up')

  stop()
  expect(root.style.getPropertyValue('--kb')).toBe('')
  expect(clock.pending).toBe(0)
  // Nobody listens any more: the state stays closed, while the height remembered for this width
  // outlives the tracker.
  viewport.resize(300)
  expect(getKeyboardState()).toEqual({ open: false, liveHeight: 0, rememberedHeight: 260 })
})

test('who turns or unfolds the phone while typing stays in the field, until the keyboard is put away', async () => {
  const viewport = fakeViewport()
  undo.push(trackKeyboardViewport(viewport))
  const screen = await render(<input aria-label="群名" />)
  const field = screen.getByLabelText('群名').element() as HTMLInputElement
  field.focus()
  viewport.resize(300)
  // The width has to change before the event. An update that sees another width than the last one
  // leaves the focus alone, even though the keyboard seems to close.
  viewport.width *= 2
  viewport.resize(0)
  expect(document.activeElement).toBe(field)
  viewport.resize(200)
  expect(getKeyboardState().open).toBe(true)
  // Same width as in the last update, so this counts as putting the keyboard away.
  viewport.resize(0)
  expect(document.activeElement).toBe(document.body)
})

test('who looks at something else while typing is still in the field afterwards, until the keyboard is put away', async () => {
  const viewport = fakeViewport()
  undo.push(trackKeyboardViewport(viewport))
  const screen = await render(<input aria-label="群名" />)
  const field = screen.getByLabelText('群名').element() as HTMLInputElement
  field.focus()
  viewport.resize(300)
  window.dispatchEvent(new Event('blur'))
  viewport.resize(0)
  expect(document.activeElement).toBe(field)
  // The click's `pointerdown` ends the put-away state that the window's `blur` began; without it
  // the next closing would keep the focus too.
  await userEvent.click(field)
  viewport.resize(300)
  viewport.resize(0)
  expect(document.activeElement).toBe(document.body)
})

// The distance is what covers the end plus the margin of 8: 300 + 8 = 308, and 80 + 300 + 8 = 388
// with the button's scroll padding.
test.each([
  ['the keyboard', 0, 308],
  ['a button that sticks above the keyboard', 'calc(80px + var(--kb))', 388],
])('a focused field behind %s scrolls into sight on iOS', async (_, scrollPaddingBottom, distance) => {
  const viewport = fakeViewport()
  undo.push(trackKeyboardViewport(viewport), keepFocusedFieldVisible(viewport))
  root.classList.add('ios-native')
  const screen = await render(
    <div style={{ height: innerHeight, overflowY: 'auto', scrollPaddingBottom }}>
      <div style={{ height: innerHeight - 60 }} />
      <input aria-label="地址" />
      <div style={{ height: 400 }} />
    </div>,
  )
  const field = screen.getByLabelText('地址').element() as HTMLInputElement
  // Keeps the browser from scrolling the field into view itself, so the movement comes from the
  // code under test.
  field.focus({ preventScroll: true })
  viewport.resize(300)
  await expect.poll(() => field.getBoundingClientRect().bottom).toBeCloseTo(innerHeight - distance, 0)
})

test('a focused frame is reported, and its removal too', async () => {
  const reports: boolean[] = []
  undo.push(watchFrameFocus((focused) => reports.push(focused)))
  const screen = await render(<iframe title="小程序" srcDoc="<input>" />)
  const frame = screen.container.querySelector('iframe')!
  frame.focus()
  // The first `false` is the report made on starting, before anything was focused.
  await expect.poll(() => reports).toEqual([false, true])
  frame.remove()
  await expect.poll(() => reports).toEqual([false, true, false])
})
