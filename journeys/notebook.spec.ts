/*
 * Plays one note through a signed-in page and a second phone of the same account, from its first
 * word to its lock. The steps build on each other: the note written in the first is lengthened,
 * then edited from two sides and at last encrypted, so they can't be reordered. What the relay
 * holds is read through the sandbox, and what people see through the two pages.
 */
import type { Page } from '@playwright/test'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const text = (page: Page) => page.getByRole('textbox', { name: '笔记正文' })
/**
 * The title goes into the pattern unescaped and matches as a prefix, so it must hold no regex
 * signs. Of several cards that begin alike, the first is taken.
 */
const card = (page: Page, title: string) =>
  page.getByRole('button', { name: new RegExp(`^${title}`) }).first()

async function openNotebook(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await button(page, '个人笔记').click()
}

test('a note is kept however quickly somebody leaves it, reaches the other devices, and can be locked', async ({
  app: page,
  account,
  sandbox,
  onAnotherPhone,
}) => {
  const order = (action: string, more = {}) => sandbox.control({ action, account: account.username, ...more })
  // Flattens the whole answer into one string, so a poll can look for a phrase wherever it stands.
  const atRelay = () => JSON.stringify(order('notes'))
  await signIn(page, account, { remember: true })
  const other = await onAnotherPhone(account)
  await openNotebook(page)
  await openNotebook(other)

  await test.step('whoever goes back at once has stored the last word', async () => {
    await button(page, '新建笔记').click()
    await page.getByRole('textbox', { name: '标题' }).fill('开业清单')
    await page.keyboard.press('Enter')
    await page.keyboard.type('灯箱')
    // Nothing waits between the last key and this click: a save that needs a pause in the typing
    // would lose the words.
    await button(page, '返回笔记列表').click()
    await expect(card(page, '开业清单')).toContainText('灯箱')
    await card(other, '开业清单').click()
    await expect(text(other)).toHaveText('灯箱')
  })

  await test.step('so has whoever loads the page anew', async () => {
    await card(page, '开业清单').click()
    await text(page).click()
    await page.keyboard.press('Control+End')
    await page.keyboard.type('，等签字')
    await reloadSignedIn(page)
    await openNotebook(page)
    await expect(card(page, '开业清单')).toContainText('灯箱，等签字')
    await expect(text(other)).toHaveText('灯箱，等签字')
  })

  await test.step('two who write at once both keep their text', async () => {
    await card(page, '开业清单').click()
    await text(page).click()
    await page.keyboard.press('Control+End')
    await page.keyboard.type('。')
    // Falls between two bursts of typing, so the page writes on from a text that is no longer the
    // newest.
    order('edit-note', { markdown: '冷柜' })
    await page.keyboard.type('物业周四来')
    await expect(page.getByText('存在并发修改，已保留本地副本')).toBeVisible()
    await expect(text(page)).toHaveText('灯箱，等签字。物业周四来')
    await expect(text(other)).toHaveText('冷柜')
    await expect.poll(atRelay).toContain('物业周四来')
  })

  await test.step('a locked note opens with its password alone', async () => {
    await button(page, '更多操作').click()
    await button(page, '加密加锁').click()
    await page.getByRole('textbox', { name: '笔记密码' }).fill('开门')
    await page.getByRole('textbox', { name: '确认密码' }).fill('开门')
    await button(page, '加密并锁定').click()
    await expect(page.getByRole('heading', { name: '已加密笔记' })).toBeVisible()
    // The plain words have to vanish from the relay too, not just from the screen; polling leaves
    // time for the upload.
    await expect.poll(atRelay).not.toContain('物业周四来')
    // The wrong password comes first, to show that a failed try doesn't keep the right one from
    // working.
    await page.getByRole('textbox', { name: '笔记密码' }).fill('关门')
    await button(page, '解锁').click()
    await expect(page.getByRole('alert')).toHaveText('密码不正确，或内容已损坏')
    await page.getByRole('textbox', { name: '笔记密码' }).fill('开门')
    await button(page, '解锁').click()
    await expect(text(page)).toHaveText('灯箱，等签字。物业周四来')
  })
})
