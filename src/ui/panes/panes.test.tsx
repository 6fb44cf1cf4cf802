/*
 * Renders the panes in a real browser, since much of what is checked here exists only there:
 * visibility, focus, measured widths, running animations and media elements. The first tests cover
 * `KeepAlivePane`, the next the entry of the detail column. The rest use two small hosts,
 * `TwoColumns` and `ListOfTwo`, to try focus, the handle and the change between one and two
 * columns. The chosen width and the layout live in module-wide stores, so a test that changes the
 * width or mocks the window has to undo it.
 */
import { type ReactNode, useContext, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { listen } from '#shared/events.ts'
import { PaneActiveContext } from '../layers/back.ts'
import { PaneShown } from '../layers/PaneShown.tsx'
import { KeepAlivePane } from './KeepAlivePane.tsx'
import { ListColumns } from './ListColumns.tsx'
import { SplitDetailPane } from './SplitDetailPane.tsx'
import { SplitHome } from './SplitHome.tsx'
import { useSplitLeftWidth } from './splitWidth.ts'
import { useWideLayout } from './wideLayout.ts'

/**
 * Puts the context value into the text, where a test can read whether the content counts as
 * active.
 */
const Activity = () => <output>{String(useContext(PaneActiveContext))}</output>

test('a pane keeps its content while hidden, and says when it is shown again', async () => {
  const shown = vi.fn()
  const stop = listen('tovra:im-shown', shown)
  const pane = (active: boolean) => (
    <KeepAlivePane active={active} onShowEventName="tovra:im-shown">
      <input aria-label="草稿" />
      <Activity />
    </KeepAlivePane>
  )
  const screen = await render(pane(true))
  const container = screen.container.querySelector('.keep-pane')!
  // The first render already plays the fade entry; its class goes again once its time is over,
  // which the poll below waits for.
  expect(container.className).toBe('keep-pane keep-just-shown')
  await screen.getByLabelText('草稿').fill('周报')
  await expect.poll(() => container.className).toBe('keep-pane')

  await screen.rerender(pane(false))
  expect(screen.getByLabelText('草稿').element().checkVisibility()).toBe(false)
  expect(container.textContent).toBe('false')
  // Neither the first render nor hiding sends the event, only the return to view does.
  expect(shown).not.toHaveBeenCalled()

  await screen.rerender(pane(true))
  await expect.element(screen.getByLabelText('草稿')).toHaveValue('周报')
  expect(shown).toHaveBeenCalledOnce()
  stop()
})

// The two flags are what the second render passes: first the pane alone is hidden, then only the
// page around it.
test.each([
  ['it', false, true],
  ['the page around it', true, false],
])('what plays in a pane pauses with %s, but no live picture', async (_, isActive, isPageShown) => {
  // The audio has no source and never plays, so the test watches the calls to `pause` instead of
  // playback.
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(() => {})
  // A `MediaStream` as source is what makes the video a live picture.
  const live = (video: HTMLVideoElement | null) => {
    if (video) video.srcObject = new MediaStream()
  }
  const pane = (active: boolean, isPageShown: boolean) => (
    <PaneShown value={isPageShown}>
      <KeepAlivePane active={active}>
        {/* biome-ignore lint/a11y/useMediaCaption: it is silent */}
        <audio />
        <video ref={live} muted />
      </KeepAlivePane>
    </PaneShown>
  )
  const { container, rerender } = await render(pane(true, true))
  expect(pause).not.toHaveBeenCalled()
  await rerender(pane(isActive, isPageShown))
  // `contexts` holds the element of each call, so this proves one call for the audio and none for
  // the video.
  expect(pause.mock.contexts).toEqual([container.querySelector('audio')])
  pause.mockRestore()
})

test('a pane inside a hidden one is not active', async () => {
  // The inner pane is active by its own prop, yet its content reads false because the outer one is
  // hidden.
  const screen = await render(
    <KeepAlivePane active={false}>
      <KeepAlivePane active motion="none">
        <Activity />
      </KeepAlivePane>
    </KeepAlivePane>,
  )
  expect(screen.container.textContent).toBe('false')
  expect(screen.container.querySelector('.keep-static')?.className).toBe('keep-pane keep-static')
})

/**
 * The id tells the entry of the detail column from other animations in the document.
 */
const entries = () => document.getAnimations().filter(({ id }) => id === 'wide-detail-enter')

test('the detail column moves when it shows something else, unless a layout in it does', async () => {
  const detail = (selection: string, depth: number, children?: ReactNode) => (
    <SplitDetailPane selection={selection} depth={depth}>
      {children}
    </SplitDetailPane>
  )
  const screen = await render(detail('a', 1))
  expect(entries()).toHaveLength(0)
  // Two changes follow each other quickly. The second alters only the depth, from 2 to 1, and its
  // entry must be the only one left, coming from the left as a step back does.
  await screen.rerender(detail('b', 2))
  await screen.rerender(detail('b', 1))
  const [entry, ...others] = entries()
  expect(others).toHaveLength(0)
  expect((entry!.effect as KeyframeEffect).getKeyframes()[0]?.transform).toBe('translateX(-12px)')
  // An entry still running would be counted in the check below.
  await entry!.finished

  // A split layout inside a pane moves by itself, so the column must stay still although the
  // selection changes from 'b' to 'c'.
  const nested = (
    <div className="keep-pane">
      <div className="im-split-home" />
    </div>
  )
  await screen.rerender(detail('c', 1, nested))
  expect(entries()).toHaveLength(0)
})

function TwoColumns() {
  const split = useSplitLeftWidth()
  return (
    <SplitHome split={split} list={<p>列表</p>}>
      <SplitDetailPane selection="a" depth={0}>
        {useWideLayout() ? '两栏' : '一栏'}
      </SplitDetailPane>
    </SplitHome>
  )
}

function ListOfTwo({ wide }: { wide: boolean }) {
  const split = useSplitLeftWidth()
  const [opened, setOpened] = useState<string>()
  const row = (name: string) => (
    <button key={name} type="button" onClick={() => setOpened(name)}>
      {name}
    </button>
  )
  return (
    <ListColumns wide={wide} split={split} open={opened !== undefined} list={['甲', '乙'].map(row)}>
      {opened && (
        <button type="button" onClick={() => setOpened(undefined)}>
          返回
        </button>
      )}
    </ListColumns>
  )
}

test.each([
  ['beside a list', true],
  ['in its place', false],
])('whoever leaves what was opened %s is at its row again', async (_, wide) => {
  // The window is the same in both cases; only the `wide` prop decides where the opened content
  // goes.
  await page.viewport(1024, 768)
  const screen = await render(
    <div style={{ height: 400 }}>
      <ListOfTwo wide={wide} />
    </div>,
  )
  // The second row is used, so that focus falling on the first one would not pass.
  const row = screen.getByRole('button', { name: '乙' })
  await row.click()
  // This button disappears with the click, and the focus it had must move to the row.
  await screen.getByRole('button', { name: '返回' }).click()
  await expect.element(row).toHaveFocus()
})

test('the handle is dragged, moved by keys and reset by a double click', async () => {
  await page.viewport(1024, 768)
  const screen = await render(<TwoColumns />)
  const handle = screen.getByRole('separator')
  // The parent of the list's text is the column whose width is measured.
  const width = () => screen.getByText('列表').element().parentElement!.getBoundingClientRect().width
  expect(width()).toBe(380)
  expect(screen.container.textContent).toContain('两栏')

  const element = handle.element() as HTMLElement
  // Events made by script have no active pointer, and the browser's own method would throw for
  // their id.
  element.setPointerCapture = () => {}
  const pointer = (type: string, clientX: number, pointerId = 1) =>
    element.dispatchEvent(new PointerEvent(type, { clientX, pointerId, bubbles: true }))
  // The move of pointer 2 is ignored because pointer 1 pressed the handle. Pointer 1 then moves by
  // 30, which makes 380 + 30 = 410.
  pointer('pointerdown', 380)
  pointer('pointermove', 700, 2)
  pointer('pointermove', 410)
  await expect.poll(width).toBe(410)
  // Dragging only shows the width; it is stored on release.
  expect(localStorage.getItem('tovra.im.splitLeft')).toBeNull()
  pointer('pointerup', 410)
  expect(localStorage.getItem('tovra.im.splitLeft')).toBe('410')
  // The release took the listeners away, so this move has no effect: the key press below starts
  // from 410 and gives 410 - 16 = 394.
  pointer('pointermove', 500)

  element.focus()
  await userEvent.keyboard('{ArrowLeft}')
  await expect.poll(width).toBe(394)
  await expect.element(handle).toHaveAttribute('aria-valuenow', '394')

  // The reset also removes the stored key, which leaves the default width to tests that follow.
  await handle.dblClick()
  await expect.poll(width).toBe(380)
  expect(localStorage.getItem('tovra.im.splitLeft')).toBeNull()

  await page.viewport(390, 844)
  await expect.element(screen.getByText('一栏')).toBeVisible()
})

test('a screen that was turned is seen before its window reports a new size', async () => {
  await page.viewport(1024, 768)
  const screen = await render(<TwoColumns />)
  await expect.element(screen.getByText('两栏')).toBeVisible()
  // Only the width is mocked and no resize is sent, so the layout must read the window anew on
  // `orientationchange`: 390 is below the 640 that two columns need.
  vi.spyOn(window, 'innerWidth', 'get').mockReturnValue(390)
  window.dispatchEvent(new Event('orientationchange'))
  await expect.element(screen.getByText('一栏')).toBeVisible()
  vi.restoreAllMocks()
})
