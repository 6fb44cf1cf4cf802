import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { dispatchBack } from './layers/back.ts'
import { confirmDialog } from './layers/confirmDialog.tsx'
import { trackBottomChrome, trackTopChrome } from './pageChrome.ts'
import { setStatusBarChrome } from './theme/statusBar.ts'

vi.mock('#platform/native.ts', async (original) => ({
  ...(await original<typeof import('#platform/native.ts')>()),
  isAndroid: true,
}))
vi.mock('./theme/statusBar.ts', () => ({ setStatusBarChrome: vi.fn(), applyStatusBarColor: vi.fn() }))

const undo: ((() => void) | undefined)[] = []
afterEach(async () => {
  for (const stop of undo.splice(0)) stop?.()
  // The bars are looked at once more in the next frame.
  await new Promise(requestAnimationFrame)
})
beforeEach(() => vi.mocked(setStatusBarChrome).mockClear())

const bars = () => vi.mocked(setStatusBarChrome).mock.calls.map(([glass, , bottom]) => [glass, bottom])

test('the system bars follow what stands at the edges of the screen', async () => {
  const screen = await render(
    <div style={{ position: 'fixed', inset: 0 }}>
      <header style={{ position: 'absolute', inset: '0 0 auto', height: 52 }} />
      <nav className="tabbar" style={{ position: 'absolute', inset: 'auto 0 0', height: 56 }} />
      <main />
    </div>,
  )
  const find = (name: string) => screen.container.querySelector<HTMLElement>(name)!
  undo.push(trackTopChrome(find('header')), trackBottomChrome(find('nav')))
  await expect.poll(bars).toEqual([[true, true]])

  const sheet = document.createElement('div')
  sheet.dataset.preservePageChrome = ''
  sheet.style.cssText = 'position:fixed;inset:0'
  document.body.append(sheet)
  find('header').style.top = '8px'
  await expect.poll(bars).toEqual([
    [true, true],
    [false, true],
  ])
  delete sheet.dataset.preservePageChrome
  sheet.className = 'page'
  await expect.poll(() => bars().at(-1)).toEqual([false, false])
  sheet.remove()
  await expect.poll(() => bars().at(-1)).toEqual([false, true])
})

test('a question over the page changes nothing', async () => {
  const screen = await render(
    <nav className="tabbar" style={{ position: 'fixed', inset: 'auto 0 0', height: 56 }} />,
  )
  undo.push(trackBottomChrome(screen.container.querySelector('nav')!))
  await expect.poll(bars).toEqual([[false, true]])
  const asked = confirmDialog({ message: '删除？', until: new AbortController().signal })
  const dialog = screen.getByRole('alertdialog')
  await expect.element(dialog).toBeVisible()
  await new Promise((resolve) => setTimeout(resolve, 300))
  dispatchBack()
  await asked
  expect(bars()).toEqual([[false, true]])
})
