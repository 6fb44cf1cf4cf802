/*
 * Checks in a browser that a running deletion keeps its sheet open, and that a refused one is told
 * and frees the sheet again.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { AccountDeletionSheet } from './AccountDeletionSheet.tsx'

test('whoever deletes the account hears how that ends before anything can close the sheet', async () => {
  setLocale('zh')
  // The reply hangs until give is called, which keeps the deletion busy for as long as the test
  // needs.
  const { reply, give } = heldReply<number>()
  const { ctl } = testRelay('ye', { 'POST /account/delete-self': () => reply })
  const close = vi.fn()
  const onDeleted = vi.fn()
  await render(
    <AccountDeletionSheet
      ctl={Object.assign(ctl, { changes: new Changes() }) as never}
      close={closeWith(close)}
      onDeleted={onDeleted}
      onSignOut={() => {}}
    />,
  )
  await page.getByPlaceholder('输入用户名确认').fill('ye')
  await page.getByRole('textbox', { name: '当前登录密码' }).fill('secret')
  await page.getByRole('button', { name: '永久注销' }).click()
  await expect.element(page.getByRole('button', { name: '注销中…' })).toBeVisible()
  // True means that the back press was taken, though the sheet stays: it must not fall through to
  // whatever lies below.
  expect(dispatchBack()).toBe(true)
  expect(close).not.toHaveBeenCalled()
  // A refusal ends the busy state without deleting anything, so the next back press closes the
  // sheet, exactly once.
  give(403)
  await expect.element(page.getByRole('alert')).toBeVisible()
  expect(onDeleted).not.toHaveBeenCalled()
  expect(dispatchBack()).toBe(true)
  expect(close).toHaveBeenCalledTimes(1)
})
