/*
 * Runs the real panel and viewer against the sandbox's computer and checks what happens while an
 * input is unanswered. In open(), holding does something and keeps back the reply to its input,
 * and answer lets that reply through or reports it lost. Each holding needs its answer before the
 * next one, because there is only one place to keep a reply.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { commands, page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { UnconfirmedError } from '#relay/errors.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { BrowserViewer } from './BrowserViewer.ts'
import { BrowserViewerPanel } from './BrowserViewerPanel.tsx'

// The tests find buttons and fields by their Chinese labels.
setLocale('zh')

/** The browser of a conversation on the sandbox's computer. Its next input waits for the answer that a test gives. */
async function open() {
  // Method names without their prefix, in the order asked: "browser.viewer.input" is kept as
  // "input".
  const asked: string[] = []
  const count = (name: string) => asked.filter((other) => other === name).length
  let answer = (_isLost = false) => {}
  let next: Promise<boolean> | undefined
  const viewer = new BrowserViewer(
    { world: 'workspace', sessionId: crypto.randomUUID() },
    async (method, params) => {
      asked.push(method.replace('browser.viewer.', ''))
      const held = method.endsWith('.input') ? next : undefined
      // Taken by one input only, so those that follow are answered without a wait.
      if (held) next = undefined
      // The computer is asked before the wait, so it has already had the input when the viewer is
      // told that the answer was lost.
      const reply = await commands.askComputer(method, params)
      // Without a held promise this awaits undefined and goes on to the reply. Only answer(true)
      // makes it throw.
      if (await held) throw new UnconfirmedError('timed out')
      return reply
    },
  )
  onTestFinished(viewer.dispose)
  void viewer.open()
  const onClose = vi.fn()
  const panel = <BrowserViewerPanel viewer={viewer} hostLabel="Mac" onClose={onClose} />
  await render(<div style={{ display: 'flex', height: 844 }}>{panel}</div>)
  // The address field is enabled only with a frame and an open page, so the tests start from a
  // connected browser.
  await expect.element(page.getByRole('textbox', { name: '网页地址' })).toBeEnabled()
  return {
    count,
    onClose,
    async answer(isLost?: boolean) {
      answer(isLost)
      await expect.poll(() => viewer.snapshot().busy).toBe(false)
    },
    /** Does something to the page, and leaves its answer outstanding. */
    async holding(act: () => unknown) {
      const before = count('input')
      // Has to be in place before act runs, or the input would slip through with its reply.
      next = new Promise((resolve) => {
        answer = (isLost = false) => resolve(isLost)
      })
      await act()
      await expect.poll(() => count('input')).toBe(before + 1)
    },
  }
}

test('an address that was opened makes room for the next one, unless somebody has written on', async () => {
  const { answer, holding } = await open()
  const address = page.getByRole('textbox', { name: '网页地址' })
  // Both rounds send "next". In the first the field says "orders" when the answer comes, so it
  // stays; in the second it still says "next" and is emptied.
  for (const [written, left] of [
    ['localhost:5173/orders', 'localhost:5173/orders'],
    ['localhost:5173/next', ''],
  ] as const) {
    await address.fill('localhost:5173/next')
    await holding(() => page.getByRole('button', { name: '打开' }).click())
    await address.fill(written)
    await answer()
    await expect.element(address).toHaveValue(left)
  }
})

test('a browser goes back only after the last touch, and not when nobody knows what came of that', async () => {
  const { answer, count, holding } = await open()
  const picture = page.getByRole('img', { name: '浏览器实时画面' })
  const touch = async () => {
    const place = { clientX: 200, clientY: 400, pointerId: 1, pointerType: 'mouse', bubbles: true }
    picture.element().dispatchEvent(new PointerEvent('pointerdown', place))
  }
  const handBack = page.getByRole('button', { name: '操作完成交回AI' })
  // This first touch is answered, so the browser is in human hands before the release is held
  // back.
  await holding(touch)
  await answer()
  await expect.element(handBack).toBeVisible()
  await holding(() =>
    picture.element().dispatchEvent(new PointerEvent('pointerup', { pointerId: 1, bubbles: true })),
  )
  await handBack.click()
  expect(count('complete')).toBe(0)
  // The release is lost after the button was pressed, so doubt is new and the wish to hand back
  // lapses.
  await answer(true)
  await expect.element(page.getByRole('button', { name: '重新连接' })).toBeVisible()
  await expect.element(handBack).toBeEnabled()
  expect(count('complete')).toBe(0)
  // This press is made knowing of the doubt, so the browser does go back.
  await handBack.click()
  await expect.poll(() => count('complete')).toBe(1)
})

const close = page.getByRole('button', { name: '收起浏览器' })

test.each([
  ['“×”', () => close.click()],
  ['Back', async () => void dispatchBack()],
])('%s lets what was typed arrive first', async (_, leave) => {
  const { answer, count, holding, onClose } = await open()
  await page.getByRole('textbox', { name: '网页输入' }).first().click()
  await expect.element(page.getByRole('button', { name: '操作完成交回AI' })).toBeVisible()
  await holding(() => userEvent.keyboard('a'))
  await userEvent.keyboard('b')
  // Counts "a", which is asked but unanswered, and not yet "b". One more input at the end shows
  // that "b" went out before the panel closed.
  const before = count('input')
  await leave()
  expect(onClose).not.toHaveBeenCalled()
  await answer()
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
  expect(count('input')).toBe(before + 1)
})

test('whoever asks twice doesn’t wait for an answer', async () => {
  const { answer, holding, onClose } = await open()
  await holding(() => page.getByRole('textbox', { name: '网页输入' }).first().click())
  await close.click()
  expect(onClose).not.toHaveBeenCalled()
  // The answer is still held here, so only the second press can have closed the panel.
  await close.click()
  expect(onClose).toHaveBeenCalledOnce()
  await answer()
})
