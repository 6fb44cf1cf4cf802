import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { account } from '../engine/testBackend.ts'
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

test('what the form couldn’t learn of a mailbox is asked for again, and then it can be saved', async () => {
  vi.useFakeTimers()
  const readManualProfileSnapshot = vi.fn(async () => ({ version: 1, profile: null }))
  readManualProfileSnapshot.mockRejectedValueOnce(new Error('连不上'))
  const directory = { readManualProfileSnapshot, authInfo: async () => ({ authMethod: 'password' }) }
  const parts = { directory: () => directory, backend: {}, canEnterServers: false, isListed: () => true }
  const form = new AccountForm(parts as unknown as FormParts, account('ann'))
  const ctl = { changes: new Changes(), hosts: [] } as unknown as MultiNodeController
  const page = await render(<AccountSheet ctl={ctl} form={form} onClose={closeWith(() => {})} />)
  await vi.waitFor(() => expect(form.snapshot().error).toBe('连不上'))
  vi.advanceTimersByTime(15_000)
  await vi.waitFor(() => expect(form.snapshot().error).toBe(''))
  vi.useRealTimers()
  await expect.element(page.getByRole('button', { name: '保存并同步' })).toBeEnabled()
})
