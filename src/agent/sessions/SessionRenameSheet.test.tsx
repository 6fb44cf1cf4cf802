/*
 * Runs the rename sheet in a real browser, inside a layer that can really close, with onSave
 * standing for the computer. The tests follow a name from typing to saving, and check where the
 * outcome is told: in the field while the sheet is open, in a toast once it is closed.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { SessionRenameSheet } from './SessionRenameSheet.tsx'

function Renaming({ onSave }: { onSave: (title: string) => Promise<unknown> }) {
  return (
    <Opened over={useOver(true)}>
      {(_, close) => <SessionRenameSheet title="Old name" where="Mac" onSave={onSave} onClose={close} />}
    </Opened>
  )
}

test('saves the cleaned name and closes; a failure stays to be read', async () => {
  const onSave = vi.fn(async (_title: string): Promise<unknown> => undefined)
  // Only the first save fails; the next one falls back to the resolving function above.
  onSave.mockRejectedValueOnce(new Error('那台电脑不在线，连上后再改名'))
  const screen = await render(<Renaming onSave={onSave} />)
  const field = screen.getByRole('textbox')
  await expect.element(field).toHaveFocus()
  // The old name is selected on opening, so typing replaces it. The three spaces reach onSave as
  // one.
  await userEvent.keyboard('New   name{Enter}')
  await expect.element(screen.getByRole('alert')).toHaveTextContent('那台电脑不在线')
  await screen.getByRole('button', { name: '保存' }).click()
  await expect.element(field).not.toBeInTheDocument()
  // The button sends the same name again without new typing, so the failure must have left the
  // text in the field.
  expect(onSave.mock.calls).toEqual([['New name'], ['New name']])
})

test('sends no name that is empty, too long or the same', async () => {
  const onSave = vi.fn(async () => {})
  const screen = await render(<Renaming onSave={onSave} />)
  const field = screen.getByRole('textbox')
  await field.fill('  ')
  // Blank text is no error until the user tries to save it.
  await expect.element(screen.getByRole('alert')).not.toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await expect.element(screen.getByText('名称不能为空')).toBeVisible()
  // One character over the limit of 60, hence "over by 1" in the message.
  await field.fill('字'.repeat(61))
  await userEvent.keyboard('{Enter}')
  await expect.element(screen.getByText('名称最多 60 个字，现在多了 1')).toBeVisible()
  // Cleaned, this equals the old title "Old name", so the sheet closes without a call.
  await field.fill('Old  name ')
  await userEvent.keyboard('{Enter}')
  await expect.element(field).not.toBeInTheDocument()
  expect(onSave).not.toHaveBeenCalled()
})

test('a sheet that was closed tells the outcome in a toast', async () => {
  let finish = () => {}
  const onSave = () => new Promise<void>((resolve) => (finish = resolve))
  const screen = await render(<Renaming onSave={onSave} />)
  await screen.getByRole('textbox').fill('New name')
  await userEvent.keyboard('{Enter}')
  await expect.element(screen.getByText('正在保存…')).toBeVisible()
  // The save is still open here; finish settles it only after the sheet has gone.
  await screen.getByRole('button', { name: '关闭' }).last().click()
  finish()
  await expect.element(screen.getByText('已改名为「New name」')).toBeVisible()
})
