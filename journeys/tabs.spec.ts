import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'

const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true })
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('a computer leads to its assistant, and the app comes back where it was left', async ({ signedIn }) => {
  await expect(heading(signedIn, '我的工作空间')).toBeVisible()
  await button(signedIn, /^Old ThinkPad/).click()
  await expect(button(signedIn, /^Old ThinkPad/)).toBeVisible()
  await expect(tab(signedIn, '助理')).toHaveAttribute('aria-current', 'page')

  await tab(signedIn, '我的').click()
  await expect(heading(signedIn, '我的')).toBeVisible()
  await tab(signedIn, '助理').click()
  await button(signedIn, /^Old ThinkPad/).click()
  await button(signedIn, '全部助理与电脑').click()
  await expect(heading(signedIn, '我的助理')).toBeVisible()
  await expect(tab(signedIn, '助理')).toBeHidden()
  await button(signedIn, '返回').click()
  await expect(heading(signedIn, '我的助理')).toBeHidden()
  await expect(tab(signedIn, '助理')).toBeVisible()
})

test('a computer that stays away closes its conversation, one that returns does not', async ({
  signedIn,
  account,
  sandbox,
}) => {
  const online = (online: boolean) =>
    sandbox.control({ action: 'online', account: account.username, device: 'pc-studio', online })
  await tab(signedIn, '助理').click()
  await expect(button(signedIn, /^Studio Mac/)).toBeVisible()
  online(false)
  await signedIn.waitForTimeout(2000)
  online(true)
  await signedIn.waitForTimeout(1000)
  await expect(heading(signedIn, '我的助理')).toBeHidden()
  online(false)
  await expect(heading(signedIn, '我的助理')).toBeVisible({ timeout: 15_000 })
})

test('computers are renamed, updated and removed', async ({ signedIn }) => {
  await button(signedIn, '电脑操作 · Studio Mac').click()
  await signedIn.getByRole('menuitem', { name: '改名' }).click()
  await signedIn.keyboard.type('书房')
  await signedIn.keyboard.press('Enter')
  await expect(button(signedIn, /^书房/)).toBeVisible()

  await button(signedIn, '更多').click()
  await signedIn.getByRole('menuitem', { name: '全部更新' }).click()
  const sheet = signedIn.getByRole('dialog', { name: '更新所有电脑' })
  await sheet.getByRole('button', { name: /^更新并重启 \d 台/ }).click()
  await expect(sheet.getByRole('button', { name: '已全部发出' })).toBeVisible()
  await expect(sheet.getByText('书房')).toBeVisible()
  await sheet.getByRole('button', { name: '关闭' }).last().click()

  await button(signedIn, /^离线设备/).click()
  await button(signedIn, '电脑操作 · build-server').click()
  await signedIn.getByRole('menuitem', { name: '移除' }).click()
  await signedIn.getByRole('menuitem', { name: '确认移除' }).click()
  await expect(signedIn.getByText('build-server')).toBeHidden()
})

test('with the keyboard alone one gets from tab to tab', async ({ signedIn }) => {
  await tab(signedIn, '代码').focus()
  await signedIn.keyboard.press('Tab')
  await signedIn.keyboard.press('Enter')
  await expect(tab(signedIn, '助理')).toHaveAttribute('aria-current', 'page')
  await expect(signedIn.getByRole('textbox')).toBeVisible()
  await expect(tab(signedIn, '助理')).toBeFocused()
})
