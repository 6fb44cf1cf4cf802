/*
 * Runs the select control and the bare sheet in a real browser, since focus, stacking, hit testing
 * and viewport size are what is checked. Most cases open a sheet through Choice, then act by
 * pointer, keyboard or dispatchBack and look at what is left on the page. The locators at the top
 * are shared, and are resolved anew at each use.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Button } from '../kit/Button.tsx'
import { dispatchBack, useAnyOverlayOpen } from '../layers/back.ts'
import { confirmDialog } from '../layers/confirmDialog.tsx'
import { closeWith } from '../layers/Over.tsx'
import { PaneShown } from '../layers/PaneShown.tsx'
import { SelectSheet } from './SelectSheet.tsx'
import { Sheet } from './Sheet.tsx'

// The tests look for Chinese interface texts such as 关闭 and 没有匹配项, so the language must be fixed
// before anything renders.
setLocale('zh')

/**
 * Nine labels are one more than the search threshold, so the full list has a search field and its
 * first eight have none.
 */
const labels = ['Tab', 'ABC', 'cab', 'a b', '五', '六', '七', '八', '九']
const sheet = page.getByRole('dialog')

function Choice({ count = 9, onChange = () => {} }: { count?: number; onChange?: (value: string) => void }) {
  // Holds the value as a real parent would; with a fixed value the button could never show the new
  // choice.
  const [value, setValue] = useState('cab')
  const choose = (chosen: string) => {
    setValue(chosen)
    onChange(chosen)
  }
  return (
    <SelectSheet
      value={value}
      onChange={choose}
      ariaLabel="选项"
      options={labels.slice(0, count).map((label) => ({ value: label, label, disabled: label === '五' }))}
    />
  )
}

/**
 * Names match by part, so this also finds the button when it is called "选项 · Tab".
 */
const button = page.getByRole('button', { name: '选项' })

test('an option is found by its letters, chosen and shown on the button', async () => {
  const onChange = vi.fn()
  await render(<Choice onChange={onChange} />)
  await button.click()
  await expect.element(sheet.getByRole('button', { name: 'cab' })).toHaveAttribute('aria-current', 'true')
  // Case and outer blanks must not count, while the blank inside "a b" does: Tab stays in the list
  // and "a b" leaves it.
  await sheet.getByRole('searchbox').fill(' AB ')
  await expect.element(sheet.getByText('a b')).not.toBeInTheDocument()
  await sheet.getByRole('button', { name: 'Tab' }).click()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('Tab')
  await expect.element(sheet).not.toBeInTheDocument()
  await expect.element(button).toHaveTextContent('Tab')
  await expect.element(button).toHaveAccessibleName('选项 · Tab')
  await expect.element(button).toHaveFocus()
})

test('eight options need no search; a search without result says so', async () => {
  const { rerender } = await render(<Choice count={8} />)
  await button.click()
  await expect.element(sheet.getByRole('searchbox')).not.toBeInTheDocument()
  // The sheet stays open over this rerender, so the field has to appear in a list already shown.
  await rerender(<Choice count={9} />)
  await sheet.getByRole('searchbox').fill('zzz')
  await expect.element(sheet.getByText('没有匹配项')).toBeVisible()
})

test.each([
  ['the close button', () => sheet.getByRole('button', { name: '关闭' }).click()],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['Back', async () => void dispatchBack()],
  ['a tap beside it', () => userEvent.click(document.body, { position: { x: 10, y: 10 } })],
])('%s closes the sheet and changes nothing', async (_, act) => {
  const onChange = vi.fn()
  await render(<Choice onChange={onChange} />)
  await button.click()
  // This option is disabled. Without force the click would wait for it to become enabled; with it,
  // the press is tried and must neither choose nor close.
  await sheet.getByRole('button', { name: '五' }).click({ force: true })
  await expect.element(sheet).toBeVisible()
  await act()
  await expect.element(sheet).not.toBeInTheDocument()
  expect(onChange).not.toHaveBeenCalled()
})

test('the keyboard stays with a sheet whose focused button goes away', async () => {
  await render(<Choice />)
  await button.click()
  ;(document.activeElement as HTMLElement).blur()
  // Makes sure that focus is outside the sheet, so the next Escape is a key press that doesn't
  // start within it.
  expect(document.activeElement).toBe(document.body)
  await userEvent.keyboard('{Escape}')
  await expect.element(sheet).not.toBeInTheDocument()
})

test('Back answers the question over a sheet first, then closes the sheet', async () => {
  await render(<Choice />)
  await button.click()
  // The signal is never aborted, so the question can only be settled by the Back that follows.
  const asked = confirmDialog({ message: '放弃？', until: new AbortController().signal })
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  dispatchBack()
  await expect(asked).resolves.toBe(false)
  await expect.element(page.getByRole('alertdialog')).not.toBeInTheDocument()
  await expect.element(sheet).toBeVisible()
  dispatchBack()
  await expect.element(sheet).not.toBeInTheDocument()
})

function Overlays() {
  return <p>{useAnyOverlayOpen() ? '有面板' : '没有面板'}</p>
}

test('a sheet lies above the page that opened it, and hides with its pane', async () => {
  const close = closeWith(vi.fn())
  // The page lies at 55, above the sheet's default layer of 20, so that number alone wouldn't
  // bring the sheet to the front.
  const screens = (shown: boolean) => (
    <>
      <Overlays />
      <div style={{ position: 'fixed', inset: 0, zIndex: 55, transform: 'none' }}>
        <PaneShown value={shown}>
          <Sheet title="成员" close={close}>
            内容
          </Sheet>
        </PaneShown>
      </div>
    </>
  )
  const { rerender } = await render(screens(true))
  await expect.element(page.getByText('内容')).toBeVisible()
  const { top, left } = page.getByText('内容').element().getBoundingClientRect()
  // Asks for the topmost element at a point inside the text; a visibility check would pass even if
  // the page covered the sheet.
  expect(document.elementFromPoint(left + 20, top + 5)?.closest('[role="dialog"]')).toBeTruthy()
  await expect.element(page.getByText('有面板')).toBeInTheDocument()
  await rerender(screens(false))
  await expect.element(page.getByText('内容')).not.toBeVisible()
  await expect.element(page.getByText('没有面板')).toBeInTheDocument()
  await expect.element(document.body).toHaveFocus()
  // A sheet in a hidden pane must leave Escape alone, or it would close without being seen.
  await userEvent.keyboard('{Escape}')
  expect(close).not.toHaveBeenCalled()
})

test('above the keyboard of a turned phone there is room for what is typed', async () => {
  const root = document.documentElement
  await page.viewport(844, 390)
  root.style.setProperty('--kb', '200px')
  await render(
    <Sheet title="群名" close={closeWith(vi.fn())} actions={<Button>创建</Button>}>
      <input aria-label="名字" style={{ display: 'block', height: 44 }} />
    </Sheet>,
  )
  const field = page.getByRole('textbox', { name: '名字' })
  await field.click()
  const { bottom, height, left, top } = field.element().getBoundingClientRect()
  // Of 390 pixels the keyboard takes 200, which leaves 190: the field must end above that and keep
  // its full height of 44 instead of being squeezed.
  expect([height, bottom <= 190]).toEqual([44, true])
  // Points just inside the upper and lower edge show that neither the head nor the buttons cover
  // the field.
  expect(document.elementFromPoint(left + 5, top + 2)).toBe(field.element())
  expect(document.elementFromPoint(left + 5, bottom - 2)).toBe(field.element())
  // The root style and the viewport outlive the rendered sheet, so they are put back for the tests
  // that follow.
  root.style.removeProperty('--kb')
  await page.viewport(390, 844)
})

test('a sheet that comes by itself ignores taps that were meant for what was there', async () => {
  const close = closeWith(vi.fn())
  const agree = vi.fn()
  // An event gets its time stamp when it is created, so this must come before render to be older
  // than the sheet. A detail of 1 marks it as a pointer click; clicks made by keyboard have 0.
  const early = new MouseEvent('click', { bubbles: true, detail: 1 })
  await render(
    <Sheet title="须知" close={close} unasked>
      <Button onClick={agree}>同意</Button>
    </Sheet>,
  )
  const button = page.getByRole('button', { name: '同意' })
  button.element().dispatchEvent(early)
  expect(agree).not.toHaveBeenCalled()
  // A click begun after the sheet appeared has to get through, so agree counts this one alone.
  await button.click()
  expect(agree).toHaveBeenCalledOnce()
})

test('where only an answer counts, a tap beside the sheet is none', async () => {
  const close = closeWith(vi.fn())
  await render(
    <Sheet title="拨打？" close={close} ignoresTapBeside>
      内容
    </Sheet>,
  )
  await userEvent.click(document.body, { position: { x: 10, y: 10 } })
  expect(close).not.toHaveBeenCalled()
  // Back still closes such a sheet, and the single call shows that the tap before it added none.
  dispatchBack()
  expect(close).toHaveBeenCalledOnce()
})
