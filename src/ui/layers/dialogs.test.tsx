import { useEffect, useRef, useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { lightImpact } from '#platform/plugins/haptics.ts'
import { composingKeyCode } from '../composingKey.ts'
import { useOverlayHaptics } from '../haptics.ts'
import { Sheet } from '../sheets/Sheet.tsx'
import { dispatchBack } from './back.ts'
import { closeWith } from './Over.tsx'
import { OverDialog } from './OverDialog.tsx'
import { useAnyLayerOpen } from './openLayers.ts'
import { PaneShown } from './PaneShown.tsx'
import { showToast } from './toast.ts'
import { useDialog } from './useDialog.ts'

vi.mock('#platform/native.ts', async (original) => ({
  ...(await original<typeof import('#platform/native.ts')>()),
  isNativeApp: true,
}))
vi.mock('#platform/plugins/haptics.ts', () => ({ lightImpact: vi.fn() }))
beforeEach(() => vi.mocked(lightImpact).mockClear())
afterEach(() => vi.restoreAllMocks())

function App({ open, shown = true }: { open?: 'dialog' | 'menu' | 'sheet'; shown?: boolean }) {
  useOverlayHaptics()
  return (
    <PaneShown value={shown}>
      {open === 'dialog' && (
        <OverDialog label="设置" close={close}>
          …
        </OverDialog>
      )}
      {open === 'sheet' && (
        <Sheet title="设置" close={close}>
          …
        </Sheet>
      )}
      {open === 'menu' && <Menu />}
      <PaneShown value>
        <Pet />
      </PaneShown>
    </PaneShown>
  )
}

const close = closeWith(vi.fn())

function Menu() {
  const menu = useRef<HTMLDivElement>(null)
  useDialog(menu, close, { kind: 'menu' })
  return (
    <div ref={menu} role="menu" tabIndex={-1}>
      …
    </div>
  )
}

const Pet = () => <p>{useAnyLayerOpen() ? 'hides' : 'sits'}</p>

const isNavigationCovered = () => document.documentElement.dataset.duoNavigationModal === '1'

test.each([
  ['dialog', true, 0],
  ['sheet', true, 1],
  ['menu', false, 0],
] as const)('a %s answers Back and Escape, and the app makes room for it', async (open, covers, taps) => {
  close.mockClear()
  const screen = await render(<App />)
  expect(dispatchBack()).toBe(false)
  await screen.rerender(<App open={open} />)
  await expect.element(page.getByText('hides')).toBeVisible()
  expect([isNavigationCovered(), vi.mocked(lightImpact).mock.calls.length]).toEqual([covers, taps])
  expect(dispatchBack()).toBe(true)
  // On an iPhone only its code tells that this key gives up a word of the input method.
  const givenUp = { key: 'Escape', keyCode: composingKeyCode, bubbles: true }
  document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', givenUp))
  expect(close).toHaveBeenCalledTimes(1)
  await userEvent.keyboard('{Escape}')
  expect(close).toHaveBeenCalledTimes(2)
  await screen.rerender(<App />)
  await expect.element(page.getByText('sits')).toBeVisible()
  expect([isNavigationCovered(), dispatchBack()]).toEqual([false, false])
})

test('what lies in a pane out of sight covers nothing', async () => {
  const screen = await render(<App open="sheet" shown={false} />)
  await expect.element(page.getByText('sits')).toBeVisible()
  await screen.rerender(<App open="sheet" />)
  await expect.element(page.getByText('hides')).toBeVisible()
})

test('after a look at another room the focus is where it was in the dialog', async () => {
  const inRoom = (isShown: boolean) => (
    <PaneShown value={isShown}>
      <OverDialog label="设置" close={close}>
        <button type="button">语言</button>
        <button type="button">字号</button>
      </OverDialog>
    </PaneShown>
  )
  const { rerender } = await render(inRoom(true))
  const size = page.getByRole('button', { name: '字号' })
  size.element().focus()
  await rerender(inRoom(false))
  await expect.poll(() => document.activeElement).toBe(document.body)
  await rerender(inRoom(true))
  await expect.element(size).toHaveFocus()
})

interface Layers {
  outer?: boolean
  /** Opened from the outer one, it lies in the same layer. */
  asked?: boolean
  inner?: boolean
  shown?: boolean
}

function Layers({ outer = false, asked = false, inner = false, shown = true }: Layers) {
  return (
    <>
      <button type="button">提交</button>
      <PaneShown value={shown}>
        {outer && (
          <OverDialog label="日期" close={close}>
            <button type="button">确定</button>
            {asked && (
              <OverDialog label="时间" close={close}>
                <button type="button">现在</button>
              </OverDialog>
            )}
          </OverDialog>
        )}
        {inner && (
          <Sheet title="放弃？" zIndex={22} close={close}>
            <button type="button">放弃</button>
          </Sheet>
        )}
      </PaneShown>
    </>
  )
}

const both = { outer: true, asked: true }

test.each<[string, Layers[], string[]]>([
  ['nothing is open', [{}], ['提交']],
  ['a dialog lies over the page', [{ outer: true }], ['确定']],
  ['a sheet lies over the dialog', [{ outer: true }, { outer: true, inner: true }], ['关闭', '放弃']],
  ['both open at once', [{ outer: true, inner: true }], ['关闭', '放弃']],
  ['the sheet has gone', [{ outer: true, inner: true }, { outer: true }], ['确定']],
  ['the dialog has gone first', [{ outer: true, inner: true }, { inner: true }, {}], ['提交']],
  ['the dialog is open in another room', [{ outer: true }, { outer: true, shown: false }], ['提交']],
  ['its room is back', [{ outer: true }, { outer: true, shown: false }, { outer: true }], ['确定']],
  [
    'the room of a dialog over a dialog is back',
    [{ outer: true }, both, { ...both, shown: false }, both],
    ['现在'],
  ],
])('only what is on top can be read out and pressed: %s', async (_, steps, read) => {
  const screen = await render(<Layers />)
  showToast('已保存')
  for (const step of steps) await screen.rerender(<Layers {...step} />)
  const names = () =>
    page
      .getByRole('button')
      .elements()
      .map((button) => button.ariaLabel ?? button.textContent)
  await expect.poll(names).toEqual(read)
  await expect.element(page.getByRole('status').filter({ hasText: '已保存' }).first()).toBeVisible()
})

test('what comes up beneath a dialog has the focus only once that has closed', async () => {
  const behind = (isOpen: boolean, hasPage: boolean) => (
    <>
      <main>{hasPage && <Conversation />}</main>
      {isOpen && (
        <Sheet title="处理请求" close={close}>
          <button type="button">允许一次</button>
        </Sheet>
      )}
    </>
  )
  const { rerender } = await render(behind(true, false))
  const allow = page.getByRole('button', { name: '允许一次' })
  allow.element().focus()
  await rerender(behind(true, true))
  const field = document.querySelector('textarea')!
  await expect.poll(() => field.dataset.wasEntered).toBe('')
  await expect.element(allow).toHaveFocus()
  await rerender(behind(false, true))
  await expect.element(field).toHaveFocus()
})

test.each([
  ['stays where somebody types beside a dialog in a column of its own', 'column', true],
  ['returns to a dialog over the whole page', 'page', false],
] as const)('the focus %s', async (_, kind, isLeft) => {
  await render(
    <>
      <input aria-label="搜索" />
      <Column kind={kind} />
    </>,
  )
  const search = document.querySelector('input')!
  search.focus()
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(document.activeElement === search).toBe(isLeft)
})

function Column({ kind }: { kind: 'column' | 'page' }) {
  const dialog = useRef<HTMLDivElement>(null)
  useDialog(dialog, close, { kind })
  return (
    <div ref={dialog} role="dialog" aria-modal="true" aria-label="详情" tabIndex={-1}>
      <button type="button">标签</button>
    </div>
  )
}

test('a field in which somebody has stopped typing isn’t gone back to, for the keyboard would come up', async () => {
  const behind = (hasPage: boolean) => (
    <>
      <main>{hasPage && <Conversation />}</main>
      <Sheet title="备注" close={close}>
        <input aria-label="内容" />
      </Sheet>
    </>
  )
  const { rerender } = await render(behind(false))
  const field = page.getByRole('textbox', { name: '内容' })
  await field.click()
  ;(field.element() as HTMLElement).blur()
  await rerender(behind(true))
  await expect.element(page.getByRole('dialog')).toHaveFocus()
})

function Conversation() {
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => field.current!.focus(), [])
  return (
    <textarea
      ref={field}
      aria-label="消息"
      onFocus={({ currentTarget }) => {
        currentTarget.dataset.wasEntered = ''
      }}
    />
  )
}

function Rename() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        名字
      </button>
      {isOpen && (
        <Sheet title="改名" close={closeWith(() => setIsOpen(false))}>
          <input aria-label="新名字" />
        </Sheet>
      )}
    </>
  )
}

test('what gets the focus back shows it as before: whoever taps sees no ring, though they have typed', async () => {
  await render(<Rename />)
  const button = page.getByRole('button', { name: '名字' })
  const isRingedAfter = async (open: () => Promise<unknown>) => {
    await open()
    await page.getByRole('textbox').click()
    await userEvent.keyboard('a')
    dispatchBack()
    await expect.element(button).toHaveFocus()
    return button.element().matches(':focus-visible')
  }
  await userEvent.tab()
  expect(await isRingedAfter(() => userEvent.keyboard('{Enter}'))).toBe(true)
  ;(button.element() as HTMLElement).blur()
  expect(await isRingedAfter(() => button.click())).toBe(false)
})

test('a sheet that opens together with the dialog around it answers Back first', async () => {
  const heard: string[] = []
  await render(
    <OverDialog label="设置" close={closeWith(() => heard.push('dialog'))}>
      <Sheet title="语言" close={closeWith(() => heard.push('sheet'))}>
        …
      </Sheet>
    </OverDialog>,
  )
  dispatchBack()
  expect(heard).toEqual(['sheet'])
})
