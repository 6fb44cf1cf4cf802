import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import type { DuoNavigationPlugin } from '#platform/plugins/duoNavigation.ts'
import type { MiniAppScreenPlugin, ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import { useOpenLayer } from '../layers/openLayers.ts'
import { PaneShown } from '../layers/PaneShown.tsx'
import {
  duoDisplayOf,
  duoRailSide,
  isDuoDisplayDevice,
  useDuoDisplayMode,
  useDuoRailSide,
} from './duoDisplay.ts'
import { useDuoNavigation } from './duoNavigation.ts'
import { createMiniAppScreenAdapter } from './screenLease.ts'

const native = vi.hoisted(() => ({
  bar: undefined as DuoNavigationPlugin | undefined,
  screen: undefined as MiniAppScreenPlugin | undefined,
}))
vi.mock('#platform/native.ts', async (original) => ({
  ...(await original<typeof import('#platform/native.ts')>()),
  isIos: true,
}))
vi.mock('#platform/plugins/duoNavigation.ts', () => ({ duoNavigationPlugin: () => native.bar }))
vi.mock('#platform/plugins/miniAppScreen.ts', () => ({ nativeMiniAppScreenPlugin: () => native.screen }))

const root = document.documentElement
beforeEach(() => {
  native.bar = native.screen = undefined
})
afterEach(() => {
  delete root.dataset.duo
})

test.each([
  [466, 678, 'outer'],
  [677.6, 466.2, 'outer'],
  [951, 669, 'inner'],
  [390, 844, undefined],
])('a screen of %d x %d is the display: %s', (width, height, display) =>
  expect(duoDisplayOf({ width, height })).toBe(display),
)

test.each([
  [44, 44, true, 'right'],
  [44, 0, true, 'left'],
  [50, 44, true, 'left'],
  [39, 39, true, undefined],
  [44, 44, false, undefined],
])('with insets of %i and %i, on such a device %s, the rail stands: %s', (left, right, enabled, side) =>
  expect(duoRailSide({ top: 0, bottom: 0, left, right }, enabled)).toBe(side),
)

const inner: ScreenLeaseState = {
  supported: true,
  orientation: 'landscape',
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
  duoDisplay: 'inner',
  rail: { side: 'left' },
}

const Display = () => <output>{`${useDuoDisplayMode() ?? 'none'} ${useDuoRailSide() ?? 'none'}`}</output>

test('the native shell says which display is in use, unless it rules two displays out', async () => {
  native.screen = {
    getState: async () => inner,
    addListener: async () => ({ remove: async () => {} }),
  } as Partial<MiniAppScreenPlugin> as MiniAppScreenPlugin
  const screen = await render(<Display />)
  await expect.element(screen.getByRole('status')).toHaveTextContent('inner left')
  expect(root.dataset.duoRail).toBe('1')

  root.dataset.duo = '0'
  await screen.unmount()
  const other = await render(<Display />)
  await expect.element(other.getByRole('status')).toHaveTextContent('none none')
  expect(root.dataset.duoRail).toBe('0')
  expect(isDuoDisplayDevice()).toBe(false)
})

const Modal = ({ open = true }) => {
  useOpenLayer('page', { open })
  return null
}

const modalFlag = () => root.dataset.duoNavigationModal

test('the page is covered until the last modal in sight has closed', async () => {
  const modals = (first: boolean, second: boolean) => (
    <>
      <Modal open={first} />
      <Modal open={second} />
      <PaneShown value={false}>
        <Modal />
      </PaneShown>
    </>
  )
  const screen = await render(modals(true, true))
  expect(modalFlag()).toBe('1')
  await screen.rerender(modals(true, false))
  expect(modalFlag()).toBe('1')
  await screen.rerender(modals(false, false))
  expect(modalFlag()).toBeUndefined()
})

function Shell({ selected, heard }: { selected: string; heard: string[] }) {
  const shown = useDuoNavigation({
    side: 'right',
    selected,
    backVisible: false,
    backTitle: '返回',
    accent: '#3366cc',
    tabs: [{ id: 'im', title: '聊天', badge: '3' }],
    onTab: (id) => heard.push(`${id} from ${selected}`),
    onBack: () => heard.push('back'),
  })
  return <output>{String(shown)}</output>
}

test('the native bar shows the navigation, and the app its own where that fails', async () => {
  const update = vi.fn<DuoNavigationPlugin['update']>(async () => {})
  let act: (action: { back?: true; tab?: string }) => void = () => {}
  native.bar = {
    update,
    addListener: async (_, listener) => {
      act = listener
      return { remove: async () => {} }
    },
  }
  const heard: string[] = []
  const screen = await render(<Shell selected="me" heard={heard} />)
  expect(update).toHaveBeenLastCalledWith(
    expect.objectContaining({ visible: true, side: 'right', selected: 'me' }),
  )
  await screen.rerender(<Shell selected="code" heard={heard} />)
  act({ tab: 'im' })
  act({ back: true })
  expect(heard).toEqual(['im from code', 'back'])

  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  update.mockRejectedValueOnce(new Error('no window'))
  await screen.rerender(<Shell selected="im" heard={heard} />)
  await expect.element(screen.getByRole('status')).toHaveTextContent('false')
  expect(warn).toHaveBeenCalledWith('[duo-navigation] native bar failed: no window')
  expect(update).toHaveBeenLastCalledWith({ visible: false })
  await screen.rerender(<Shell selected="me" heard={heard} />)
  await expect.element(screen.getByRole('status')).toHaveTextContent('true')
})

test('without the plug-in a lease tells how the screen stands', async () => {
  const told = vi.fn()
  const adapter = createMiniAppScreenAdapter(undefined, told)
  await expect(adapter.acquire('landscape', 'a')).resolves.toMatchObject({ supported: false, runId: 'a' })
  window.dispatchEvent(new Event('orientationchange'))
  expect(told).toHaveBeenCalledTimes(2)
  await adapter.dispose()
  window.dispatchEvent(new Event('orientationchange'))
  expect(told).toHaveBeenCalledTimes(2)
})
