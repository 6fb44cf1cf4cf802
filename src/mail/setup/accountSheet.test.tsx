import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { AccountForm, type FormParts } from './AccountForm.ts'
import { AccountSheet } from './AccountSheet.tsx'

setLocale('zh')

test('the form stays while a mailbox is being saved, and with it what the answer is about', async () => {
  let refuse = () => {}
  const upsert = () => new Promise((_, fail) => (refuse = () => fail(new Error('不行'))))
  const parts = { directory: () => ({ upsert }), backend: {}, canEnterServers: false, isListed: () => true }
  const form = new AccountForm(parts as unknown as FormParts)
  const closed = vi.fn()
  const page = await render(
    <AccountSheet ctl={{} as MultiNodeController} form={form} onClose={closeWith(closed)} />,
  )
  await page.getByRole('textbox', { name: '邮箱' }).fill('ann@163.com')
  await page.getByLabelText('授权码').fill('abcd')
  await page.getByRole('button', { name: '保存并同步' }).click()
  for (const name of ['取消', '关闭'])
    await expect.element(page.getByRole('button', { name }).last()).toBeDisabled()
  dispatchBack()
  expect(closed).not.toHaveBeenCalled()
  refuse()
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(page.getByRole('textbox', { name: '邮箱' })).toHaveValue('ann@163.com')
  dispatchBack()
  await expect.poll(() => closed.mock.calls.length).toBe(1)
})
