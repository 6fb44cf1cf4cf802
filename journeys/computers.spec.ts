/*
 * Tries what can be done with a computer from its menu: renaming, restarting and removing. Each
 * test begins signed in and goes through choose, which opens the menu of one computer and works
 * down its items.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from './fixture.ts'

/**
 * Items are clicked in the order given, each one waiting to appear, so a second step can follow
 * from the first: "移除" brings up "确认移除".
 */
const choose = async (page: Page, computer: string, ...items: string[]) => {
  await page.getByRole('button', { name: `电脑操作 · ${computer}` }).click()
  for (const name of items) await page.getByRole('menuitem', { name }).click()
}

test('a computer has its new name at once, and at the next sign-in', async ({ signedIn, account }) => {
  await choose(signedIn, 'Studio Mac', '改名')
  // Typed at the keyboard without naming a field, so the menu item must have put the focus there.
  // The old name must be replaced, since the card has to begin with the new one.
  await signedIn.keyboard.type('书房')
  await signedIn.keyboard.press('Enter')
  const card = signedIn.getByRole('button', { name: /^书房/ })
  await expect(card).toBeVisible()
  await signedIn.reload()
  // This session was not remembered, so the reload asks for a new sign-in, and the name can only
  // come from the account.
  await signIn(signedIn, account)
  await expect(card).toBeVisible()
})

test('a computer that restarts still shows what it answered', async ({ signedIn, sandbox }) => {
  // The slow clock leaves enough time to see the computer go offline before it returns.
  sandbox.world.clock.speed = 1
  await choose(signedIn, 'Studio Mac', '更新 / 重启')
  const dialog = signedIn.getByRole('dialog', { name: /^维护 · Studio Mac/ })
  await dialog.getByRole('button', { name: '重启 Pemberlo(短暂掉线)' }).click()
  // One computer is offline from the start; the restarting one makes two.
  await expect(signedIn.getByText('离线设备 · 2')).toBeVisible()
  await expect(dialog.getByText('已重启:Pemberlo')).toBeVisible()
})

test('an offline computer is removed for good', async ({ signedIn }) => {
  await signedIn.getByRole('button', { name: '离线设备 · 1' }).click()
  await choose(signedIn, 'build-server', '移除', '确认移除')
  // It was the only one offline, so the whole group goes with it.
  await expect(signedIn.getByText('离线设备')).toBeHidden()
})
