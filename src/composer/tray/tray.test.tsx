/*
 * Runs the plus button and its tray together in a browser, inside a small composer that owns the
 * open state. `opened` brings each test to the same start: field clicked, tray open, button
 * registered as kept free. From there the tests close the tray by Back, a tap beside it, Escape or
 * a tile, and look at where the focus goes.
 */
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { keptFree } from '#ui/keptFree.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { PlusButton } from './PlusButton.tsx'
import { PlusTray } from './PlusTray.tsx'

const done = vi.fn()
beforeEach(() => void done.mockReset())

function Composer() {
  const [open, setOpen] = useState(false)
  const tile = (key: string, more = {}) => ({
    key,
    sign: '/',
    label: key,
    // `open` is the value from the render that made this tile. A tile closes the tray before it
    // calls this, yet `done` still gets `true`.
    onClick: () => done(key, open),
    ...more,
  })
  return (
    <div style={{ isolation: 'isolate' }}>
      <p>别处</p>
      <PlusTray
        open={open}
        onClose={() => setOpen(false)}
        label="更多"
        items={[tile('命令'), tile('融合', { dim: true }), tile('电话', { disabled: true })]}
      />
      <textarea aria-label="消息" />
      <PlusButton open={open} onToggle={() => setOpen(!open)} />
    </div>
  )
}

async function opened() {
  const screen = await render(<Composer />)
  // Gives the field the focus first, so that the tray has something to take it from.
  await screen.getByRole('textbox').click()
  await screen.getByRole('button', { name: '更多' }).click()
  const menu = screen.getByRole('menu', { name: '更多' })
  // The pet leaves the button alone.
  expect(keptFree.snapshot().elements).toEqual([screen.getByRole('button', { name: '更多' }).element()])
  await expect.element(menu).toBeVisible()
  return { screen, menu }
}

test('the tray takes the place of the keyboard; Back and a tap beside it close it', async () => {
  const { screen, menu } = await opened()
  await expect.element(screen.getByRole('textbox')).not.toHaveFocus()
  expect(dispatchBack()).toBe(true)
  await expect.element(menu).not.toBeInTheDocument()
  // With the tray gone nothing is left to handle Back.
  expect(dispatchBack()).toBe(false)

  await screen.getByRole('button', { name: '更多' }).click()
  await userEvent.click(document.body, { position: { x: 200, y: 600 } })
  await expect.element(menu).not.toBeInTheDocument()
})

test('Escape leads back to the button that has opened the tray', async () => {
  const { screen, menu } = await opened()
  await userEvent.keyboard('{Escape}')
  await expect.element(menu).not.toBeInTheDocument()
  await expect.element(screen.getByRole('button', { name: '更多' })).toHaveFocus()
})

test('a dim tile takes a tap, a disabled one doesn’t', async () => {
  const { screen, menu } = await opened()
  ;(screen.getByRole('menuitem', { name: '电话' }).element() as HTMLElement).click()
  expect(done).not.toHaveBeenCalled()
  // No tile has the focus yet, so the first arrow goes to tile 0 and the second to tile 1, the dim
  // one. That one is merely `aria-disabled`, so it can be focused and Enter clicks it.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Enter}')
  expect(done).toHaveBeenCalledWith('融合', true)
  await expect.element(menu).not.toBeInTheDocument()
})
