/*
 * Drives the floor with made-up touch events and measures where the page and the floor end up.
 * `App` puts a scrolling `List` beneath a floor that has a text field, a scroller and, if wanted,
 * a grip; `finger` plays one touch from start to end. Events are handled as they are sent, so
 * positions under the finger are read at once, while whatever waits for an animation or a React
 * update is polled. The tests share the mocks `tapped` and `closed`, so a test that relies on them
 * being unused clears them first.
 */
import { useContext, useRef, useState } from 'react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { dispatchBack, PaneActiveContext } from '../layers/back.ts'
import { FloorGrip } from './FloorGrip.tsx'
import { MiniAppFloors } from './MiniAppFloors.tsx'
import { useMiniAppFloor } from './useMiniAppFloor.ts'
import { useMiniAppPullDown } from './useMiniAppPullDown.ts'

const tapped = vi.fn()
const closed = vi.fn()

function List() {
  const list = useRef<HTMLDivElement>(null)
  useMiniAppPullDown(list)
  const [isRowThere, setIsRowThere] = useState(true)
  // The output below makes this context visible: it turns to '盖住' once the floor hides the page.
  const active = useContext(PaneActiveContext)
  return (
    <div ref={list} data-testid="list" style={{ height: '100%', overflow: 'hidden auto' }}>
      <div style={{ height: 2000 }}>
        {isRowThere && (
          <button type="button" onClick={tapped}>
            行
          </button>
        )}
        <button type="button" onClick={() => setIsRowThere(false)}>
          撤下
        </button>
        <output>{active ? '在用' : '盖住'}</output>
        <div data-testid="shelf" style={{ height: 60, overflow: 'auto' }}>
          <div style={{ height: 200 }}>架</div>
        </div>
      </div>
    </div>
  )
}

function App({ hasGrip = true }) {
  const floor = useMiniAppFloor()
  return (
    <div style={{ height: 800 }}>
      <MiniAppFloors
        floor={floor}
        label="上层"
        isCentre
        canDrag
        onBack={floor.close}
        onClosed={closed}
        content={
          <>
            <input aria-label="搜索" />
            <div data-testid="inner" style={{ flex: 1, overflow: 'auto' }}>
              <div style={{ height: 1500 }}>内容</div>
            </div>
            {hasGrip && <FloorGrip />}
          </>
        }
      >
        <List />
      </MiniAppFloors>
    </div>
  )
}

/** One finger on an element, which goes through these places and is lifted, or not. */
function finger(target: Element, x = 100, y = 100) {
  // The target stays the element that was touched first, wherever the finger goes, as with real
  // touches.
  const touchAt = (dx: number, dy: number) =>
    new Touch({ identifier: 1, target, clientX: x + dx, clientY: y + dy })
  const send = (type: string, touch: Touch, isDown = true) => {
    // A finger that was lifted or taken away is no longer among `touches`, only among
    // `changedTouches`.
    const touches = isDown ? [touch] : []
    const event = new TouchEvent(type, { bubbles: true, cancelable: true, touches, changedTouches: [touch] })
    target.dispatchEvent(event)
    return event
  }
  let last = touchAt(0, 0)
  send('touchstart', last)
  return {
    move(dy: number, dx = 0) {
      last = touchAt(dx, dy)
      // Tells whether the move was taken from the browser, which would otherwise scroll by it.
      return send('touchmove', last).defaultPrevented
    },
    lift: () => send('touchend', last, false),
    lose: () => send('touchcancel', last, false),
    /** A second finger comes down somewhere else. */
    join() {
      const second = new Touch({ identifier: 2, target: document.body })
      const touches = { touches: [last, second], changedTouches: [second] }
      document.body.dispatchEvent(new TouchEvent('touchstart', { bubbles: true, ...touches }))
    },
  }
}

/**
 * Rounded, since layout and transforms can give fractions of a pixel.
 */
const top = (element: Element) => Math.round(element.getBoundingClientRect().top)

test('a page that is pulled far enough brings the floor, which is pushed up again', async () => {
  const screen = await render(<App />)
  const list = screen.getByTestId('list').element()
  const row = screen.getByRole('button', { name: '行' })
  const before = top(list)
  const pull = finger(row.element())
  // Below 6 px nothing is decided. From 6 px on the move is taken from the browser, but the page
  // follows only from 16 px, so at 15 it is claimed and still in place.
  expect(pull.move(5)).toBe(false)
  expect(pull.move(15)).toBe(true)
  expect(top(list)).toBe(before)
  pull.move(116)
  // The first 16 px don't count towards the distance: 116 - 16 = 100.
  expect(top(list)).toBe(before + 100)
  await expect.element(screen.getByText('内容')).toBeInTheDocument()
  // The content is there during the pull already, but the layer gets its dialog role only when the
  // floor opens.
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
  pull.move(220)
  expect(pull.lift().defaultPrevented).toBe(true)

  const floor = screen.getByRole('dialog', { name: '上层' })
  await expect.element(floor).toHaveFocus()
  // The floor hides the page only after its animation has ended, so once this text shows, the
  // positions below are final.
  await expect.element(screen.getByText('盖住')).toBeInTheDocument()
  expect(top(floor.element())).toBe(before)
  // At rest the layer has no transform at all, because its offset, distance minus height, is 0.
  expect(getComputedStyle(floor.element()).transform).toBe('none')
  expect(list.closest('[inert]')).not.toBeNull()
  const window = screen.container.firstElementChild as HTMLElement
  // A settled floor follows the size of its viewport: the page moves down by the new height and
  // the layer stays at the top. The last round restores 800px for the steps below.
  for (const height of ['1000px', '800px']) {
    window.style.height = height
    await expect.poll(() => top(list)).toBe(before + Number.parseInt(height, 10))
    expect(top(floor.element())).toBe(before)
  }

  const inner = screen.getByTestId('inner').element()
  const scroll = finger(inner)
  // The scroller is at its top and has content left below, so a finger going up scrolls it and
  // leaves the floor alone.
  expect(scroll.move(-300)).toBe(false)
  scroll.lift()
  expect(top(floor.element())).toBe(before)
  // More than there is to scroll, so the browser stops at the end, from where the floor can be
  // pushed.
  inner.scrollTop = 2000
  // A finger that starts in the text field doesn't push the floor, not even now that the scroller
  // is at its end.
  const typing = finger(screen.getByRole('textbox', { name: '搜索' }).element())
  expect(typing.move(-300)).toBe(false)
  typing.lift()
  const push = finger(inner, 100, 600)
  expect(push.move(-100)).toBe(true)
  // Unlike the pull on the page, a push has no stretch that is left out: 100 px of finger are 100
  // px of floor.
  expect(top(floor.element())).toBe(before - 100)
  push.move(-250)
  push.lift()
  await expect.element(screen.getByText('内容')).not.toBeInTheDocument()
  expect(closed).toHaveBeenCalledOnce()
  expect(top(list)).toBe(before)
  await expect.element(screen.getByText('在用')).toBeInTheDocument()
})

test('let go early, taken away or joined by another finger, the page goes back and nothing is tapped', async () => {
  tapped.mockClear()
  closed.mockClear()
  const screen = await render(<App />)
  const list = screen.getByTestId('list').element()
  const before = top(list)
  const row = screen.getByRole('button', { name: '行' })
  // All three ends go through 230 and back to 190. For 'lift' that step back matters, since 230
  // alone would open the floor, as the last test shows; the other two never open it.
  for (const end of ['lift', 'lose', 'join'] as const) {
    const pull = finger(row.element())
    pull.move(230)
    pull.move(190)
    pull[end]()
    await expect.poll(() => top(list)).toBe(before)
    // A browser that had begun to scroll sends its click all the same.
    row.element().dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }))
  }
  expect(tapped).not.toHaveBeenCalled()
  // `onClosed` runs only after the floor has been open, which a pull that is given up never makes
  // it.
  expect(closed).not.toHaveBeenCalled()
})

test('what is scrolled down comes to its top before the page does', async () => {
  const screen = await render(<App />)
  const list = screen.getByTestId('list').element()
  const shelf = screen.getByTestId('shelf').element()
  const pulls = () => {
    const pull = finger(shelf)
    // One jump of 100 px is enough to be taken if both the shelf and the list are at their top. If
    // either is scrolled, the pull is still waiting and the browser keeps the move.
    const isPulled = pull.move(100)
    // Taken away, not lifted, so that the floor can't open and disturb the next round.
    pull.lose()
    return isPulled
  }
  shelf.scrollTop = 10
  expect(pulls()).toBe(false)
  shelf.scrollTop = 0
  list.scrollTop = 10
  expect(pulls()).toBe(false)
  list.scrollTop = 0
  expect(pulls()).toBe(true)
})

test('a page is held by its finger when what that touched is gone', async () => {
  const screen = await render(<App />)
  const list = screen.getByTestId('list').element()
  const before = top(list)
  const row = screen.getByRole('button', { name: '行' }).element()
  const pull = finger(row)
  pull.move(100)
  // Sent as a bare event, so that no second pointer gets in the way of the finger that still holds
  // the page.
  screen
    .getByRole('button', { name: '撤下' })
    .element()
    .dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await expect.poll(() => row.isConnected).toBe(false)
  // The row is out of the document now and its events no longer bubble to the list, so the pull
  // goes on only if it is followed on the touched element itself.
  pull.move(116)
  expect(top(list)).toBe(before + 100)
  pull.lift()
  await expect.poll(() => top(list)).toBe(before)
})

test('a floor on its way is caught by whoever touches it', async () => {
  const screen = await render(<App />)
  const row = screen.getByRole('button', { name: '行' })
  const pull = finger(row.element())
  pull.move(200)
  await expect.element(screen.getByText('内容')).toBeInTheDocument()
  pull.lift()
  // Nothing is awaited between the lift and this touch, so the floor is still on its way. The
  // topmost element here has to be one without children, as the shield is, and not a container.
  const shield = document.elementFromPoint(100, 400)!
  expect(shield.childElementCount).toBe(0)
  const caught = finger(shield, 100, 400)
  // The way down is added to where the floor was caught. Let go at 200, the page was 184 px down,
  // and from about there another 250 is a pull that opens the floor.
  caught.move(250)
  caught.lift()
  await expect.element(screen.getByRole('dialog', { name: '上层' })).toHaveFocus()
})

test('without a grip nothing on the floor pushes it up, but Back closes it', async () => {
  const screen = await render(<App hasGrip={false} />)
  const pull = finger(screen.getByRole('button', { name: '行' }).element())
  pull.move(230)
  pull.lift()
  const floor = screen.getByRole('dialog', { name: '上层' })
  // Waits for the end of the animation; before that the finger would catch a moving floor, for
  // which no grip is needed.
  await expect.element(floor).toHaveAttribute('data-settled')
  const inner = screen.getByTestId('inner').element()
  inner.scrollTop = 2000
  // The same push from the end of the scroller moves the floor in the first test; only the grip is
  // missing here.
  expect(finger(inner, 100, 600).move(-300)).toBe(false)
  expect(dispatchBack()).toBe(true)
  await expect.element(floor).not.toBeInTheDocument()
})

test('with reduced motion the floor jumps', async () => {
  // Set before the render and the pull, because the floor asks for reduced motion each time it
  // starts to settle.
  const matches = vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  onTestFinished(() => matches.mockRestore())
  const screen = await render(<App />)
  const pull = finger(screen.getByRole('button', { name: '行' }).element())
  pull.move(230)
  pull.lift()
  // Read without polling: with no duration the floor is painted at its end within the lift itself.
  // The page is then moved down by the whole height, which is 800 here.
  expect(top(screen.getByTestId('list').element())).toBeGreaterThanOrEqual(800)
})
