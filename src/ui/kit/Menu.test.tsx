/*
 * Drives `MenuButton` in a browser to check keyboard movement, the return of focus and the ways a
 * menu closes without a choice. Most cases start from `open`, which renders four items, presses
 * the button and returns the spy that receives the label of a chosen item.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { dispatchBack } from '../layers/back.ts'
import { PaneShown } from '../layers/PaneShown.tsx'
import { MenuButton } from './Menu.tsx'

const menu = page.getByRole('menu')
const item = (name: string) => menu.getByRole('menuitem', { name })

async function open() {
  const onSelect = vi.fn()
  // With the first and third disabled, focus has to start on the second, and ArrowDown has to jump
  // from there to the fourth.
  const items = ['分享', '重命名', '置顶', '移除'].map((label) => ({
    label,
    disabled: label === '分享' || label === '置顶',
    onSelect: () => onSelect(label),
  }))
  await render(<MenuButton icon="more" label="更多" items={items} />)
  await page.getByRole('button', { name: '更多' }).click()
  return onSelect
}

test('the keys walk over what can be chosen, and the focus returns to the button', async () => {
  const onSelect = await open()
  await expect.element(item('重命名')).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(item('移除')).toHaveFocus()
  // 移除 is the last entry: ArrowDown wraps to 重命名, ArrowUp wraps back, and Enter chooses 移除.
  await userEvent.keyboard('{ArrowDown}{ArrowUp}{Enter}')
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('移除')
  await expect.element(menu).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: '更多' })).toHaveFocus()
})

test('it closes when something else comes in sight', async () => {
  const screen = (shown: boolean) => (
    <PaneShown value={shown}>
      <MenuButton icon="more" label="更多" items={[{ label: '移除', onSelect: () => {} }]} />
    </PaneShown>
  )
  const { rerender } = await render(screen(true))
  await page.getByRole('button', { name: '更多' }).click()
  await expect.element(menu).toBeVisible()
  // Nothing is pressed here; only the value given to `PaneShown` changes while the button stays
  // rendered.
  await rerender(screen(false))
  await expect.element(menu).not.toBeInTheDocument()
})

test.each([
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['Back', async () => void dispatchBack()],
  ['a tap elsewhere', () => userEvent.click(document.body, { position: { x: 300, y: 800 } })],
])('%s closes it without a choice', async (_, act) => {
  const onSelect = await open()
  await act()
  await expect.element(menu).not.toBeInTheDocument()
  expect(onSelect).not.toHaveBeenCalled()
})
