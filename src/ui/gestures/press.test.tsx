/*
 * Checks long presses on message bubbles, rows and faces by sending made-up pointer events while a
 * fake clock is moved by hand. The bubble tests arm a press on plain markup and collect its
 * callbacks by name in order; the others render buttons that spread the hooks' handlers. Both
 * kinds depend on exact times, so a changed delay shows up here.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { armBubblePress } from './bubblePress.ts'
import { useLongPress, useTapLongPress } from './useLongPress.ts'

beforeEach(() => vi.useFakeTimers())
// The bubble tests write straight into the body, which no renderer would clear for them.
afterEach(() => {
  vi.useRealTimers()
  document.body.replaceChildren()
})

/**
 * An event's own timeStamp can't be set through its constructor, so it is defined over it. That
 * lets a test date a lift later than the clock stands.
 */
function finger(type: string, x = 0, y = 0, more: PointerEventInit = {}, timeStamp = performance.now()) {
  const event = new PointerEvent(type, {
    bubbles: true,
    cancelable: true,
    isPrimary: true,
    pointerId: 7,
    pointerType: 'touch',
    clientX: x,
    clientY: y,
    ...more,
  })
  return Object.defineProperty(event, 'timeStamp', { value: timeStamp })
}

/**
 * The press is dispatched before it is armed, so that the event already has its target. With plain
 * text there is no inner div to match, the target stays null and the element itself gets the
 * event.
 */
function pressed(html = 'hello', on = 'div') {
  document.body.innerHTML = `<main><div>${html}</div></main><aside></aside>`
  const element = document.querySelector<HTMLElement>('main > div')!
  const down = finger('pointerdown')
  element.querySelector(on)?.dispatchEvent(down)
  if (!down.target) element.dispatchEvent(down)
  const news: string[] = []
  const tell = (name: string) => () => void news.push(name)
  armBubblePress(element, down, { onLong: tell('long'), onCancel: tell('cancel'), onEnd: tell('end') })
  return { element, news }
}

// The steps add up to 420 ms for the first mark and 550 ms for the long press, with 419 checked as
// the last moment without a mark. The move of 10 px in between is still tolerated; the next test
// gives up at 11.
test('a message that is held gives way, and then is pressed long', () => {
  const { element, news } = pressed()
  vi.advanceTimersByTime(419)
  expect(element.dataset.imPressed).toBeUndefined()
  vi.advanceTimersByTime(1)
  expect(element.dataset.imPressed).toBe('')
  window.dispatchEvent(finger('pointermove', 10, 0))
  vi.advanceTimersByTime(130)
  expect([element.dataset.imPressed, news]).toEqual(['held', ['long']])
  window.dispatchEvent(finger('pointerup'))
  expect([element.dataset.imPressed, news]).toEqual([undefined, ['long', 'end']])
})

test.each([
  ['lifted too early', () => window.dispatchEvent(finger('pointerup')), ['end']],
  ['moved away', () => window.dispatchEvent(finger('pointermove', 11, 0)), ['end', 'cancel']],
  [
    'joined by another finger',
    () => window.dispatchEvent(finger('pointerdown', 0, 0, { pointerId: 8 })),
    ['end'],
  ],
  [
    'scrolled away',
    () => document.querySelector('main')!.dispatchEvent(new Event('scroll')),
    ['end', 'cancel'],
  ],
])('a press that is %s does nothing', (_, happen, expected) => {
  // After 500 ms the press is marked but not yet long. The second 500 would carry it past 550, so
  // a timer left running would add a 'long' to the list.
  const { news } = pressed()
  vi.advanceTimersByTime(500)
  happen()
  vi.advanceTimersByTime(500)
  expect(news).toEqual(expected)
})

test('another list may scroll meanwhile', () => {
  const { news } = pressed()
  // The aside doesn't contain the pressed element, unlike the main whose scroll ends the press
  // above.
  document.querySelector('aside')!.dispatchEvent(new Event('scroll'))
  vi.advanceTimersByTime(550)
  expect(news).toEqual(['long'])
})

test("a link that is held opens the message's actions, not the phone's menu", () => {
  const { element, news } = pressed('<a href="https://example.org">link</a>', 'a')
  // The pointer is cancelled before the menu is asked for, and still the press must count as long,
  // without an 'end' or 'cancel' in the list.
  window.dispatchEvent(finger('pointercancel'))
  const menu = new MouseEvent('contextmenu', { bubbles: true, cancelable: true })
  element.querySelector('a')!.dispatchEvent(menu)
  expect([menu.defaultPrevented, news]).toEqual([true, ['long']])
})

/**
 * A detail of 1 makes it a finger's click; 0 would pass for one from the keyboard.
 */
const click = (detail = 1) => new MouseEvent('click', { bubbles: true, cancelable: true, detail })

const Rows = ({ onOpen, onChoose }: { onOpen: () => void; onChoose: () => void }) => (
  <>
    <button type="button" data-testid="row" {...useLongPress(onOpen)} />
    <button type="button" data-testid="entry" onClick={onChoose} />
  </>
)

test('the finger that has opened a menu presses none of its buttons', async () => {
  const opened = vi.fn()
  const chosen = vi.fn()
  const page = await render(<Rows onOpen={opened} onChoose={chosen} />)
  const [row, entry] = ['row', 'entry'].map((id) => page.getByTestId(id).element())
  row!.dispatchEvent(finger('pointerdown'))
  vi.advanceTimersByTime(550)
  expect(opened).toHaveBeenCalledTimes(1)
  row!.dispatchEvent(finger('pointerup'))
  // This click lands on another button than the press did, as when a menu has opened under the
  // finger. It has to be swallowed, while the one after a fresh pointerdown counts.
  entry!.dispatchEvent(click())
  expect(chosen).not.toHaveBeenCalled()
  entry!.dispatchEvent(finger('pointerdown'))
  entry!.dispatchEvent(click())
  expect(chosen).toHaveBeenCalledTimes(1)
  row!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, button: 2, detail: 1, clientX: 5 }))
  expect(opened).toHaveBeenCalledTimes(2)
})

// The last column lists the calls with their arguments: one call with undefined, so the event's
// coordinates aren't handed on for the menu key, or no call.
test.each([
  ['the menu key opens the menu of a row', { button: -1, pointerType: 'mouse' }, [[undefined]]],
  ['a finger that stays has opened it already', { button: 0, pointerType: 'touch' }, []],
])('%s', async (_, how, expected) => {
  const opened = vi.fn()
  const page = await render(<Rows onOpen={opened} onChoose={() => {}} />)
  const asked = new PointerEvent('contextmenu', { bubbles: true, clientX: 195, clientY: 150, ...how })
  page.getByTestId('row').element().dispatchEvent(asked)
  expect(opened.mock.calls).toEqual(expected)
})

test('a finger that was held counts, though a busy page hears that it has gone before its timers run', async () => {
  // Dated 560 ms ahead while the clock stands still, so no timer has fired when the lift arrives
  // and only the time stamps tell that the press was long enough.
  const lifted = () => finger('pointerup', 0, 0, {}, performance.now() + 560)
  const opened = vi.fn()
  const page = await render(<Rows onOpen={opened} onChoose={() => {}} />)
  const row = page.getByTestId('row').element()
  row.dispatchEvent(finger('pointerdown'))
  row.dispatchEvent(lifted())
  expect(opened).toHaveBeenCalledTimes(1)
  const { news } = pressed()
  window.dispatchEvent(lifted())
  expect(news).toEqual(['long', 'end'])
  // Now the overdue timers get their chance, and neither press may be reported a second time.
  vi.advanceTimersByTime(600)
  expect([opened.mock.calls.length, news.length]).toEqual([1, 2])
})

const Face = ({ tell }: { tell: (what: string) => void }) => (
  <button
    type="button"
    {...useTapLongPress({
      tap: () => tell('tap'),
      long: () => tell('long'),
      afterLong: () => tell('after'),
    })}
  />
)

test('a face answers a tap and a long press, each in its own way', async () => {
  const done: string[] = []
  const page = await render(<Face tell={(what) => done.push(what)} />)
  const face = page.getByRole('button').element()
  const press = (ms: number, stray = 0) => {
    face.dispatchEvent(finger('pointerdown'))
    face.dispatchEvent(finger('pointermove', stray))
    vi.advanceTimersByTime(ms)
    face.dispatchEvent(finger('pointerup'))
    face.dispatchEvent(click())
    // What is told within 20 ms after the click still belongs to this press; splice then hands it
    // over and empties the list for the next.
    vi.advanceTimersByTime(20)
    return done.splice(0)
  }
  // A stray of 15 px keeps 460 ms from counting as a long press, yet the click still makes it a
  // tap. The last short press shows that nothing lingers from those before.
  expect([press(100), press(460), press(460, 15), press(100)]).toEqual([
    ['tap'],
    ['long', 'after'],
    ['tap'],
    ['tap'],
  ])
})
