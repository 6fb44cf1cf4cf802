/*
 * Exercises the tab bar with real layout, because the indicator's place, the badges and the drag
 * all depend on measured boxes. Small helpers find the bar's parts and send pointer events to
 * whatever lies under a point. Selections and calls to `animate` are recorded by two shared spies,
 * which are emptied before each test.
 */
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AttentionBadge } from '#ui/attention/AttentionBadge.tsx'
import { Badge } from '#ui/kit/Badge.tsx'
import { BottomTabBar } from './BottomTabBar.tsx'
import { type MainTabId, mainTabs } from './mainTabs.ts'
import { TabButton } from './TabButton.tsx'

const selected = vi.fn<(tab: MainTabId) => void>()

/** A new key puts the bar up anew at every change, as the shell may do. */
function Bar({ rebuilt = false }: { rebuilt?: boolean }) {
  const [tab, setTab] = useState<MainTabId>('code')
  // Kept in state so that the same object outlives a rebuilt bar; a new one at each key would lose
  // where the indicator stood.
  const [origin] = useState({ tab })
  const select = (next: MainTabId) => {
    selected(next)
    setTab(next)
  }
  return (
    <BottomTabBar key={rebuilt ? tab : ''} selected={tab} origin={origin} label="主导航">
      {mainTabs.map((one) => (
        <TabButton key={one.id} tab={one} selected={one.id === tab} onSelect={() => select(one.id)} />
      ))}
    </BottomTabBar>
  )
}

/**
 * The spy only records and still calls the browser's own method, so the slides really run and
 * their end can be awaited.
 */
const slides = vi.spyOn(Element.prototype, 'animate')

beforeEach(async () => {
  // A fixed size keeps the measured places the same from run to run.
  await page.viewport(390, 844)
  selected.mockClear()
  slides.mockClear()
})

const bar = () => document.querySelector<HTMLElement>('.tabbar')!
const tab = (id: MainTabId) => bar().querySelector<HTMLElement>(`[data-tab="${id}"]`)!
const glass = () => bar().querySelector<HTMLElement>('.tabbar-glass')!
const middle = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { clientX: left + width / 2, clientY: top + height / 2 }
}
/**
 * Compares left edges and allows less than one pixel, since layout and transforms can give
 * fractions.
 */
const isUnder = (id: MainTabId) =>
  Math.abs(glass().getBoundingClientRect().left - tab(id).getBoundingClientRect().left) < 1

function pointer(type: string, at: { clientX: number; clientY: number }, pointerId = 1) {
  // Outside the viewport there is no element at the point, and the body takes the event instead.
  const target = document.elementFromPoint(at.clientX, at.clientY) ?? document.body
  // Pointer 1 plays the first finger. Any other id is sent as a further one, which the test with
  // the second finger relies on.
  const isPrimary = pointerId === 1
  target.dispatchEvent(new PointerEvent(type, { ...at, pointerId, isPrimary, bubbles: true }))
}

test.each([false, true])('the indicator slides to the chosen tab (bar rebuilt: %s)', async (rebuilt) => {
  const screen = await render(<Bar rebuilt={rebuilt} />)
  // The first placement must not slide: the indicator is there at once, with no animation counted.
  expect([isUnder('code'), slides.mock.calls.length]).toEqual([true, 0])

  await screen.getByRole('button', { name: '我的' }).click()
  expect(slides).toHaveBeenCalledOnce()
  await expect.poll(() => isUnder('me')).toBe(true)
  await expect.element(screen.getByRole('button', { name: '我的' })).toHaveAttribute('aria-current', 'page')
})

test('what waits shows at the corner of its icon, whoever counts it', async () => {
  const me = mainTabs.at(-1)!
  // The same number from two sources, one given directly and one by way of the attention badge,
  // has to land in the same place.
  const badges = [<Badge key="" count={3} on="tab" />, <AttentionBadge key="" otherCount={3} />]
  for (const badge of badges) {
    const screen = await render(
      <BottomTabBar selected="code" origin={{ tab: 'code' }} label="主导航">
        <TabButton tab={me} selected={false} badge={badge} onSelect={() => {}} />
      </BottomTabBar>,
    )
    const count = screen.getByText('3', { exact: true }).element().getBoundingClientRect()
    // The badge must end above the middle of the icon's box and begin to the right of the icon's
    // own middle, which together means its upper right corner.
    expect(count.bottom).toBeLessThan(middle(tab(me.id).querySelector('span')!).clientY)
    expect(count.left).toBeGreaterThan(middle(tab(me.id).querySelector('svg')!).clientX)
    await screen.unmount()
  }
})

test('a bar that comes in for another one lets the indicator go on from there', async () => {
  const origin = { tab: 'code' }
  // With `code` the second bar is there and the first stands aside; with `me` it is the other way
  // round. Both stay mounted and share one origin.
  const bars = (tab: MainTabId) =>
    [tab === 'me', tab !== 'me'].map((isThere, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: there are two bars, each in its place
      <BottomTabBar key={at} selected={isThere ? tab : undefined} origin={origin} label="主导航">
        {mainTabs.map((one) => (
          <TabButton key={one.id} tab={one} selected={one.id === tab} onSelect={() => {}} />
        ))}
      </BottomTabBar>
    ))
  const screen = await render(bars('code'))
  await screen.rerender(bars('me'))
  expect(slides).toHaveBeenCalledOnce()
  const [start] = slides.mock.calls[0]![0] as Keyframe[]
  // The first keyframe tells where the slide begins. Only its horizontal part is compared, as the
  // rest doesn't matter here.
  expect(start!.transform).toMatch(/^translate3d\(4px/)
  await expect.poll(() => isUnder('me')).toBe(true)
})

test('a tab chosen with the keyboard keeps the focus in a rebuilt bar', async () => {
  await render(<Bar rebuilt />)
  tab('workspace').focus()
  await userEvent.keyboard('{Enter}')
  // The chosen tab is the bar's key, so Enter replaces the focused button with a new element.
  // Without help the focus would fall back to the body.
  await expect.poll(() => document.activeElement).toBe(tab('workspace'))
})

test('dragged sideways the indicator chooses the tab it is let go over', async () => {
  await render(<Bar />)
  const from = middle(tab('code'))
  // Keeps the height of the start, so the movement is purely sideways and can't count as a
  // downward one.
  const over = { ...middle(tab('me')), clientY: from.clientY }
  pointer('pointerdown', from)
  // Three pixels are too few to begin a drag, and the indicator stays where it is.
  pointer('pointermove', { ...from, clientX: from.clientX + 3 })
  expect(isUnder('code')).toBe(true)
  pointer('pointermove', over)
  expect(isUnder('me')).toBe(true)
  pointer('pointerup', over)
  expect(selected.mock.calls).toEqual([['me']])

  // A browser may send a click after the pointer is let go. Here it reaches the old tab and must
  // not choose that one after the drag has chosen another.
  tab('code').dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }))
  expect(selected).toHaveBeenCalledOnce()
})

test.each<[string, (from: { clientX: number; clientY: number }) => void]>([
  ['is drawn downwards', (from) => pointer('pointermove', { ...from, clientY: from.clientY + 5 })],
  ['is touched by a second finger', () => pointer('pointerdown', middle(tab('workspace')), 2)],
  ['loses its pointer', (from) => pointer('pointercancel', from)],
])('nothing is chosen when the bar %s', async (_, interrupt) => {
  await render(<Bar />)
  const from = middle(tab('code'))
  const over = middle(tab('me'))
  pointer('pointerdown', from)
  // Comes between press and movement. What follows is the same drag that chooses a tab in the test
  // before, so only the interruption can prevent it.
  interrupt(from)
  pointer('pointermove', over)
  pointer('pointerup', over)
  expect(selected).not.toHaveBeenCalled()
  // Besides choosing nothing, the indicator has to end up under the tab that is still selected.
  await expect.poll(() => isUnder('code')).toBe(true)
})
