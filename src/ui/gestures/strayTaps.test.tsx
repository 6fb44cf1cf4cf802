/*
 * Sends taps to small lists and buttons in a real browser page and checks which of them reach
 * their handlers under three guards. The double tap guard is installed around each test,
 * `ignoreEarlyTaps` is attached as a ref, and two tests install `keepTapsWithTheirPress`
 * themselves. Most taps are events made here and stamped from the fake clock, so that `pass` moves
 * timers and event times together. The tests of moving lists and of a sliding mouse go through
 * `pressReally`, where the browser itself makes the click out of a press.
 */
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { cdp, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { installDoubleTapGuard } from './doubleTaps.ts'
import { ignoreEarlyTaps } from './earlyTaps.ts'
import { keepTapsWithTheirPress } from './movedTaps.ts'

let uninstall: () => void
beforeEach(() => {
  // Only `pass` lets time go by, however busy the machine is.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  // Comes after the fake timers, so that whatever the guard takes from `setTimeout` or
  // `performance` is already the fake one; the teardown goes the other way round.
  uninstall = installDoubleTapGuard()
})
afterEach(() => {
  uninstall()
  vi.useRealTimers()
})

const pass = (ms: number) => vi.advanceTimersByTime(ms)

/**
 * An event's own `timeStamp` is read-only and follows the browser's real clock, so a property on
 * the event itself hides it. A `madeAt` in the past stands for a tap that had to wait before the
 * page got to it.
 */
function send(at: Element, event: Event, madeAt = performance.now()) {
  Object.defineProperty(event, 'timeStamp', { value: madeAt })
  at.dispatchEvent(event)
}

const pointer = (type: string, at: Element) =>
  send(at, new PointerEvent(type, { bubbles: true, pointerId: 7 }))
/**
 * `detail: 1` marks a click that comes from a pointer; one from a key or from code has 0.
 */
const click = (at: Element) => send(at, new MouseEvent('click', { bubbles: true, detail: 1 }))

function press(at: Element) {
  pointer('pointerdown', at)
  pointer('pointerup', at)
  click(at)
}

/** Whether what holds the button says that it takes no taps yet. */
const isWaiting = (button: Element) => button.closest('[aria-disabled]') !== null

/** Until it takes taps. */
const settled = (button: Element) =>
  expect
    .poll(() => {
      // Each poll moves the fake clock on by itself, since otherwise the wait would never end.
      pass(100)
      return isWaiting(button)
    })
    .toBe(false)

/** Each tap brings the next button to the same place. */
function Successive({ onTap }: { onTap: (step: number) => void }) {
  const [step, setStep] = useState(0)
  const tap = () => {
    // Reports the step that the tapped button showed, so `[[0], [1]]` means that two different
    // buttons were tapped in turn. The `key` makes React put a new element in the old one's place,
    // where a second tap would hit it.
    onTap(step)
    setStep(step + 1)
  }
  return (
    <button key={step} type="button" onClick={tap}>
      {step}
    </button>
  )
}

/**
 * Looks up what lies at the point only when the tap is sent, so it hits whatever has come there by
 * then. The point must be inside the window, or there is no element to send to.
 */
const tapAt = (x: number, y: number, madeAt?: number) =>
  send(
    document.elementFromPoint(x, y)!,
    new PointerEvent('click', { bubbles: true, detail: 1, clientX: x, clientY: y, pointerType: 'touch' }),
    madeAt,
  )

test('the second half of a double tap does nothing to what the first has brought', async () => {
  const onTap = vi.fn()
  const screen = await render(<Successive onTap={onTap} />)
  await userEvent.dblClick(screen.getByRole('button'))
  expect(onTap.mock.calls).toEqual([[0]])
})

test('nor do further taps right after it', async () => {
  const onTap = vi.fn()
  const screen = await render(<Successive onTap={onTap} />)
  const { left, top } = screen.getByRole('button').element().getBoundingClientRect()
  tapAt(left + 5, top + 5)
  await expect.element(screen.getByText('1')).toBeVisible()
  // Four pixels aside or down still counts as the same place, and no time has passed on the fake
  // clock.
  tapAt(left + 9, top + 5)
  tapAt(left + 5, top + 9)
  expect(onTap.mock.calls).toEqual([[0]])
  pass(450)
  tapAt(left + 5, top + 5)
  expect(onTap.mock.calls).toEqual([[0], [1]])
})

test('nor does a second tap of whoever has waited for a busy phone', async () => {
  const onTap = vi.fn()
  const screen = await render(<Successive onTap={onTap} />)
  const { left, top } = screen.getByRole('button').element().getBoundingClientRect()
  pass(900)
  // Made 900 ms ago but delivered now. The next tap is stamped 900 ms later and yet follows at
  // once, so comparing the stamps alone would let it through.
  tapAt(left + 5, top + 5, performance.now() - 900)
  await expect.element(screen.getByText('1')).toBeVisible()
  tapAt(left + 5, top + 5)
  expect(onTap.mock.calls).toEqual([[0]])
})

test('the next tap counts, however late a busy phone has dropped the one before', async () => {
  const onTap = vi.fn()
  const screen = await render(<Successive onTap={onTap} />)
  const { left, top } = screen.getByRole('button').element().getBoundingClientRect()
  tapAt(left + 5, top + 5)
  await expect.element(screen.getByText('1')).toBeVisible()
  pass(900)
  // Stamped 300 ms after the first tap (900 - 600), so it is dropped although it arrives 900 ms
  // after it. The tap that follows is stamped 600 ms later still and must count, even though the
  // dropped one was delivered only just before.
  tapAt(left + 5, top + 5, performance.now() - 600)
  expect(onTap.mock.calls).toEqual([[0]])
  tapAt(left + 5, top + 5)
  expect(onTap.mock.calls).toEqual([[0], [1]])
})

test('a control that stays counts every tap, unless it says that once is enough', async () => {
  const add = vi.fn()
  const pay = vi.fn()
  const screen = await render(
    <>
      <button type="button" onClick={add}>
        加
      </button>
      <button type="button" data-once onClick={pay}>
        付款
      </button>
    </>,
  )
  await userEvent.dblClick(screen.getByRole('button', { name: '加' }))
  await userEvent.dblClick(screen.getByRole('button', { name: '付款' }))
  expect(add).toHaveBeenCalledTimes(2)
  expect(pay).toHaveBeenCalledTimes(1)
})

test('what appears by itself takes no press of its first half second, nor one begun before it', async () => {
  const allow = vi.fn()
  const request = (
    <div ref={ignoreEarlyTaps}>
      <button type="button" onClick={allow}>
        允许
      </button>
    </div>
  )
  const screen = await render(request)
  const button = screen.getByRole('button').element()
  click(button)
  // This press begins while the button still waits and ends after it has settled; its click must
  // be dropped all the same.
  pointer('pointerdown', document.body)
  await settled(button)
  pointer('pointerup', document.body)
  click(button)
  expect(allow).not.toHaveBeenCalled()
  press(button)
  expect(allow).toHaveBeenCalledTimes(1)
})

test('what slides to where something else lay takes neither the press that was meant for that, nor the next one', async () => {
  const allow = vi.fn()
  const requests = (ids: number[]) => (
    <div>
      {ids.map((id) => (
        <div key={id} ref={ignoreEarlyTaps}>
          <button type="button" style={{ display: 'block', height: 80 }} onClick={() => allow(id)}>
            {id}
          </button>
        </div>
      ))}
    </div>
  )
  const screen = await render(requests([1, 2]))
  const [first, second] = screen.getByRole('button').elements()
  await settled(second!)
  // The press starts on row 1. Without that row, row 2 moves up by 80 px to where the finger is
  // and has to wait anew, and the click that ends this press isn't meant for it even once it has
  // settled.
  pointer('pointerdown', first!)
  await screen.rerender(requests([2]))
  await expect.poll(() => isWaiting(second!)).toBe(true)
  await settled(second!)
  pointer('pointerup', second!)
  click(second!)
  // Row 3 pushes row 2 down again, which starts another wait; the whole press made during it is
  // lost too.
  await screen.rerender(requests([3, 2]))
  await expect.poll(() => isWaiting(second!)).toBe(true)
  press(second!)
  expect(allow).not.toHaveBeenCalled()
  await settled(second!)
  press(second!)
  expect(allow.mock.calls).toEqual([[2]])
})

test('whoever is led by a screen reader to what lies further down never hears that it can’t be pressed', async () => {
  const allow = vi.fn()
  const screen = await render(
    <div style={{ paddingTop: 3000 }}>
      <div ref={ignoreEarlyTaps}>
        <button type="button" onClick={allow}>
          允许
        </button>
      </div>
    </div>,
  )
  const button = screen.getByRole('button').element() as HTMLElement
  await expect.poll(() => isWaiting(button)).toBe(false)
  const heard: boolean[] = []
  // Notes the state at each change of the attribute from here on, so that even a short spell of
  // being disabled would be found.
  const states = new MutationObserver(() => heard.push(isWaiting(button)))
  states.observe(button.parentElement!, { attributeFilter: ['aria-disabled'] })
  // Focus scrolls the button into view. The press right after it does nothing, but the attribute
  // must not say so.
  button.focus()
  press(button)
  expect(allow).not.toHaveBeenCalled()
  await expect
    .poll(() => {
      pass(100)
      press(button)
      return allow.mock.calls.length
    })
    .toBe(1)
  expect(heard).not.toContain(true)
})

test('a tap on the words beside a box ticks it', async () => {
  const screen = await render(
    <label>
      <input type="checkbox" /> <span>同意</span>
    </label>,
  )
  pass(450)
  const { left, top } = screen.getByText('同意').element().getBoundingClientRect()
  // The browser answers a click on a label with a second click on its box, right after the first.
  // A guard that took this for a double tap would leave the box unticked.
  tapAt(left + 3, top + 3)
  await expect.element(screen.getByRole('checkbox')).toBeChecked()
})

/**
 * Input sent through the DevTools protocol passes through the browser's own hit testing and click
 * making, which dispatched events skip.
 */
const tools = cdp() as unknown as { send(method: string, params: object): Promise<void> }

interface Press {
  by: string
  x: number
  y: number
  /**
   * Runs while the finger or the mouse button is still down.
   */
  meanwhile?: () => Promise<void>
  /** How far down it slides before it is let go. */
  slide?: number
  clickCount?: number
}

/** A real press, short for the page however busy the machine is, until its click has come. */
async function pressReally({ by, x, y, meanwhile, slide = 0, clickCount = 1 }: Press) {
  // The protocol counts from the corner of the outer page, while the test runs in a frame that may
  // be scaled. With a frame shown 400 px wide for an `innerWidth` of 800, an `x` of 100 lies 50 px
  // from the frame's left edge.
  const frame = window.frameElement!.getBoundingClientRect()
  const scale = frame.width / innerWidth
  const point = (down: number) => ({ x: frame.left + x * scale, y: frame.top + (y + down) * scale })
  // Down and up get the same time, in seconds, so the press has no length for the browser however
  // long `meanwhile` takes. `Date` isn't among the faked timers.
  const timestamp = Date.now() / 1000
  // Listens before anything is sent, so that the click can't be missed, and lets one frame pass so
  // that its handlers are done. With no click at all this never resolves.
  const clicked = new Promise((resolve) => {
    window.addEventListener('click', () => requestAnimationFrame(resolve), { capture: true, once: true })
  })
  if (by === 'finger') {
    const touch = (type: string, touchPoints: object[]) =>
      tools.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
    await touch('touchStart', [point(0)])
    await meanwhile?.()
    await touch('touchEnd', [])
  } else {
    const mouse = (type: string, down: number) =>
      tools.send('Input.dispatchMouseEvent', { type, button: 'left', clickCount, timestamp, ...point(down) })
    await mouse('mousePressed', 0)
    await meanwhile?.()
    await mouse('mouseReleased', slide)
  }
  await clicked
}

/**
 * A click made by code has `detail` 0 and would show up as 'by key', so expecting the name also
 * checks that the click still counts as a pointer's.
 */
const rows = (names: string[], open: (name: string) => void) =>
  names.map((name) => (
    <button
      key={name}
      type="button"
      style={{ display: 'block', height: 60 }}
      // Some controls have heard a finger already when it clicks.
      onClick={({ detail }) => open(detail > 0 ? name : 'by key')}
    >
      {name}
    </button>
  ))

test.each(['finger', 'mouse'])(
  'a list that moves under a %s leaves the tap with what was pressed, and the second half of a double tap hits nothing',
  async (by) => {
    // Real presses have the browser's own time.
    vi.useRealTimers()
    const stop = keepTapsWithTheirPress()
    const open = vi.fn()
    const screen = await render(rows(['甲', '乙'], open))
    const { left, top } = screen.getByText('乙').element().getBoundingClientRect()
    const at = { by, x: left + 9, y: top + 9 }
    // 丙 comes in on top and pushes 乙 down by 60 px, so 甲 lies under the pointer when it is let go.
    // The tap still belongs to 乙, and the second press, now on 甲, must open nothing.
    await pressReally({ ...at, meanwhile: () => screen.rerender(rows(['丙', '甲', '乙'], open)) })
    await pressReally({ ...at, clickCount: 2 })
    expect(open.mock.calls).toEqual([['乙']])
    stop()
  },
)

test('a mouse that slides off a button before it is let go doesn’t press it', async () => {
  const stop = keepTapsWithTheirPress()
  const open = vi.fn()
  const screen = await render(rows(['甲', '乙'], open))
  const { left, bottom } = screen.getByText('甲').element().getBoundingClientRect()
  // Goes down 3 px above the lower edge of 甲 and up 3 px inside 乙. The browser then sends the
  // click to what holds both, so `pressReally` still gets its click.
  await pressReally({ by: 'mouse', x: left + 9, y: bottom - 3, slide: 6 })
  expect(open).not.toHaveBeenCalled()
  stop()
})
