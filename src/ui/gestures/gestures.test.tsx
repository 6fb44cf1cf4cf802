import { useRef, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { pushBackHandler } from '../layers/back.ts'
import { bridgeEdgeGestures } from './edgeClaim.ts'
import { slideClosePage, useEdgeSwipePage } from './swipePages.ts'
import { installIosTapRescue } from './tapRescue.ts'

vi.mock('#platform/native.ts', async (original) => ({
  ...(await original<typeof import('#platform/native.ts')>()),
  isIos: true,
  isNativeApp: true,
}))

const undo: (() => void)[] = []
beforeEach(() => void undo.push(bridgeEdgeGestures()))
afterEach(() => {
  for (const stop of undo.splice(0)) stop()
})

const full = { position: 'absolute', inset: 0 } as const

function Pages({ refuses = false, floating = false, kept = false, beside = false }) {
  const [open, setOpen] = useState(true)
  const list = useRef<HTMLDivElement>(null)
  const top = useRef<HTMLDivElement>(null)
  const page = useEdgeSwipePage(
    open && !beside,
    {
      el: () => top.current,
      under: () => [list.current],
      close: () => refuses || setOpen(false),
    },
    'detail',
  )
  return (
    <div style={full}>
      <div ref={list} data-testid="list" style={{ ...full, filter: 'none' }} />
      {(open || kept) && (
        <div style={{ ...full, contentVisibility: open ? 'visible' : 'hidden' }}>
          <div ref={top} data-testid="page" style={full}>
            <button type="button" onClick={() => slideClosePage(page)}>
              返回
            </button>
          </div>
        </div>
      )}
      {floating && <div style={{ position: 'fixed', inset: 0 }} />}
    </div>
  )
}

const swipe = (phase: string, fields: object = {}) =>
  window.dispatchEvent(Object.assign(new Event('tovra:edge-back'), { phase, ...fields }))

const transform = (element: Element) => (element as HTMLElement).style.transform
const running = () => document.getAnimations().length

async function shown(pages = <Pages />) {
  const screen = await render(pages)
  const [page, list] = [screen.getByTestId('page').element(), screen.getByTestId('list').element()]
  expect(running()).toBe(2)
  for (const animation of document.getAnimations()) animation.finish()
  await expect.poll(() => transform(page)).toBe('')
  return { screen, page, list }
}

test('a page slides in, follows the finger and closes', async () => {
  const { screen, page, list } = await shown()
  swipe('begin', { width: 400 })
  expect(transform(list)).toBe('translateX(-120px)')
  swipe('move', { x: 100 })
  await expect.poll(() => transform(page)).toBe('translateX(100px)')
  swipe('end', { commit: true, vx: 0 })
  await expect.element(screen.getByTestId('page')).not.toBeInTheDocument()
  expect(list.getAttribute('style')).toContain('filter: none')
  expect(transform(list)).toBe('')
})

test.each([
  ['let go', <Pages key="a" />, { commit: false }],
  ['that refuses to close', <Pages key="a" refuses />, { commit: true }],
])('a page %s falls back into place', async (_, pages, end) => {
  const { page } = await shown(pages)
  const style = page.getAttribute('style')
  swipe('begin', { width: 400 })
  swipe('move', { x: 300 })
  swipe('end', end)
  await expect.poll(() => page.getAttribute('style')).toBe(style)
  expect(page.isConnected).toBe(true)
})

test('a page that stays mounted out of sight doesn’t come back for a moment', async () => {
  const { page, list } = await shown(<Pages kept />)
  swipe('begin', { width: 400 })
  swipe('end', { commit: true, vx: 0 })
  await expect.poll(() => page.checkVisibility()).toBe(false)
  expect(running()).toBe(0)
  expect(transform(list)).toBe('')
})

test('a page that stood beside the list doesn’t slide in when the screen is turned, but can be swiped away', async () => {
  const screen = await render(<Pages beside />)
  await screen.rerender(<Pages />)
  expect(running()).toBe(0)
  swipe('begin', { width: 400 })
  swipe('end', { commit: true, vx: 0 })
  await expect.element(screen.getByTestId('page')).not.toBeInTheDocument()
})

test('a second begin puts the first drag back', async () => {
  const { page, list } = await shown()
  swipe('begin', { width: 400 })
  swipe('begin', { width: 300 })
  expect(transform(list)).toBe('translateX(-90px)')
  swipe('cancel')
  await expect.poll(() => transform(page)).toBe('')
  expect(transform(list)).toBe('')
})

test('a panel that floats over the page turns the swipe into Back', async () => {
  await shown(<Pages floating />)
  const back = vi.fn(() => true)
  undo.push(pushBackHandler(back))
  swipe('begin', { width: 400 })
  swipe('cancel')
  expect(back).not.toHaveBeenCalled()
  swipe('begin', { width: 400 })
  swipe('end', { commit: true })
  expect(back).toHaveBeenCalledOnce()
})

test('a page closed by its button slides out once, however often it is tapped', async () => {
  const { screen } = await shown()
  const button = screen.getByRole('button').element() as HTMLElement
  button.click()
  button.click()
  expect(running()).toBe(2)
  await expect.element(screen.getByTestId('page')).not.toBeInTheDocument()
})

function touch(type: string, target: Element, clientX: number, clientY: number) {
  const point = new Touch({ identifier: 1, target, clientX, clientY })
  const down = type === 'touchstart' || type === 'touchmove'
  const event = new TouchEvent(type, {
    bubbles: true,
    cancelable: true,
    touches: down ? [point] : [],
    changedTouches: [point],
  })
  target.dispatchEvent(event)
  return event
}

test.each([
  ['24 px from the edge belong to the system', 24, []],
  ['25 px are the page', 25, ['touchstart', 'touchmove', 'touchend', 'click']],
])('%s', async (_, x, expected) => {
  const heard: string[] = []
  const listen = ({ type }: { type: string }) => void heard.push(type)
  const screen = await render(
    <button type="button" onTouchStart={listen} onTouchMove={listen} onTouchEnd={listen} onClick={listen}>
      打开
    </button>,
  )
  const button = screen.getByRole('button').element() as HTMLElement
  touch('touchstart', button, x, 300)
  touch('touchmove', button, x + 40, 300)
  touch('touchend', button, x + 40, 300)
  button.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  expect(heard).toEqual(expected)
  button.click()
  expect(heard.at(-1)).toBe('click')
})

test.each([
  ['a lost click at the top is made up for, once', 40, false, 1],
  ['a click that came is not repeated', 40, true, 1],
  ['further down none is lost', 60, false, 0],
])('%s', async (_, y, clickComes, clicks) => {
  // The time between two taps decides, and a busy machine must not stretch it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  undo.push(installIosTapRescue(), () => void vi.useRealTimers())
  const onClick = vi.fn()
  const screen = await render(
    <button type="button" onClick={onClick}>
      更多
    </button>,
  )
  const button = screen.getByRole('button').element() as HTMLElement
  const tap = async () => {
    touch('touchstart', button, 200, y)
    touch('touchend', button, 200, y)
    if (clickComes && !onClick.mock.calls.length) button.click()
    await vi.advanceTimersByTimeAsync(100)
  }
  await tap()
  if (!clickComes) await tap()
  expect(onClick).toHaveBeenCalledTimes(clicks)
})
