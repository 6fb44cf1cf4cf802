import { useContext, useRef, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { PaneActiveContext } from '../layers/back.ts'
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
  const touchAt = (dx: number, dy: number) =>
    new Touch({ identifier: 1, target, clientX: x + dx, clientY: y + dy })
  const send = (type: string, touch: Touch, isDown = true) => {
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
      return send('touchmove', last).defaultPrevented
    },
    lift: () => send('touchend', last, false),
    lose: () => send('touchcancel', last, false),
  }
}

const top = (element: Element) => Math.round(element.getBoundingClientRect().top)

test('a page that is pulled far enough brings the floor, which is pushed up again', async () => {
  const screen = await render(<App />)
  const list = screen.getByTestId('list').element()
  const row = screen.getByRole('button', { name: '行' })
  const before = top(list)
  const pull = finger(row.element())
  expect(pull.move(5)).toBe(false)
  expect(pull.move(15)).toBe(true)
  expect(top(list)).toBe(before)
  pull.move(116)
  expect(top(list)).toBe(before + 100)
  await expect.element(screen.getByText('内容')).toBeInTheDocument()
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
  pull.move(220)
  expect(pull.lift().defaultPrevented).toBe(true)

  const floor = screen.getByRole('dialog', { name: '上层' })
  await expect.element(floor).toHaveFocus()
  await expect.element(screen.getByText('盖住')).toBeInTheDocument()
  expect(top(floor.element())).toBe(before)
  expect(getComputedStyle(floor.element()).transform).toBe('none')

  const inner = screen.getByTestId('inner').element()
  const scroll = finger(inner)
  expect(scroll.move(-300)).toBe(false)
  scroll.lift()
  expect(top(floor.element())).toBe(before)
  inner.scrollTop = 2000
  const push = finger(inner, 100, 600)
  expect(push.move(-100)).toBe(true)
  expect(top(floor.element())).toBe(before - 100)
  push.move(-250)
  push.lift()
  await expect.element(screen.getByText('内容')).not.toBeInTheDocument()
  expect(closed).toHaveBeenCalledOnce()
  expect(top(list)).toBe(before)
  await expect.element(screen.getByText('在用')).toBeInTheDocument()
})
