/*
 * Checks in a real browser which gestures answer the trust question and which don't.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { TrustSheet } from './TrustSheet.tsx'

// The button is found by its Chinese name further down.
setLocale('zh')

test('a tap beside the question is no answer; Back refuses', async () => {
  const [onTrust, onCancel] = [vi.fn(), vi.fn()]
  await render(<TrustSheet cwd="/projects/notes" onTrust={onTrust} onCancel={onCancel} />)
  const dialog = page.getByRole('dialog')
  await expect.element(dialog).toHaveTextContent('/projects/notes')
  // Waits until nothing around the dialog is marked as disabled before tapping.
  await expect.poll(() => dialog.element().closest('[aria-disabled=true]')).toBeNull()
  // A point near the corner of the page, outside the sheet.
  await userEvent.click(document.body, { position: { x: 20, y: 20 } })
  expect(onCancel).not.toHaveBeenCalled()
  dispatchBack()
  expect(onCancel).toHaveBeenCalledOnce()
  await page.getByRole('button', { name: '信任并创建' }).click()
  expect(onTrust).toHaveBeenCalledOnce()
})
