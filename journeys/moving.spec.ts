/*
 * Hands an AI colleague to another user, and moves one to another computer of the same user. Both
 * paths start from the colleague's context menu and share the steps that choose a new folder on a
 * computer. Held answers and a held clock stretch the short moments in between, so that a change
 * of mind can be tested there.
 */
import type { Page } from '@playwright/test'
import { expect, holdBack, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const lin = { username: 'lin', password: 'sandbox-lin' }

/** What somebody can do with their AI colleagues beyond talking to them. */
async function openMenu(page: Page, name: string) {
  await page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name: 'AI同事' }).click()
  await page.getByRole('button', { name }).first().click({ button: 'right' })
}

async function chooseNewFolder(page: Page, computer: string, folder: string) {
  await page.getByRole('button', { name: '目标电脑' }).click()
  await page.getByRole('button', { name: computer }).last().click()
  await page.getByRole('button', { name: '选择或新建' }).click()
  await page.getByRole('button', { name: '新建文件夹…' }).click()
  await page.getByPlaceholder('文件夹名').fill(folder)
  await page.keyboard.press('Enter')
  // The empty listing shows that the new folder has been entered; choosing earlier could take the
  // folder above it.
  await expect(page.getByText('（空目录）')).toBeVisible()
  await page.getByRole('button', { name: '选择此目录' }).click()
}

test('a colleague goes to the person whom its owner has chosen, and to nobody else', async ({
  onAnotherPhone,
  signedIn,
}) => {
  test.slow()
  const other = await onAnotherPhone(lin)

  await openMenu(signedIn, '小满')
  await signedIn.getByRole('button', { name: '转交给他人' }).click()

  await test.step('somebody who was given up is not taken when the relay answers at last', async () => {
    // Chen's profile is held back while 林夏 is chosen instead. Once released, the answer is awaited
    // to its end before confirming, so a late answer has its chance to overwrite the choice and
    // must not do so.
    const answer = await holdBack(signedIn, /\/app\/im\/profile\?username=chen/)
    await signedIn.getByRole('button', { name: '选择接收人' }).click()
    await signedIn.getByRole('checkbox', { name: 'Rachel Chen' }).click()
    const asked = signedIn.waitForResponse(/\/app\/im\/profile\?username=chen/)
    await signedIn.getByRole('button', { name: '确定接收人' }).click()
    await signedIn.getByRole('checkbox', { name: '林夏' }).click()
    answer()
    await (await asked).finished()
    await signedIn.getByRole('button', { name: '确定接收人' }).click()
    await expect(signedIn.getByRole('button', { name: '林夏 · lin' })).toBeVisible()
  })

  await signedIn.getByRole('checkbox', { name: /^我已确认/ }).click()
  await signedIn.getByRole('button', { name: '发送转交卡' }).dblclick()
  await expect(signedIn.getByText('等待对方接收')).toBeVisible()

  await new Messenger(other).open(/AI 同事转交：小满/)
  await other.getByRole('button', { name: /点击查看转交详情/ }).click()
  await expect(other.getByText('等待你接收')).toBeVisible()
  await other.getByRole('button', { name: '接受并选择电脑' }).click()
  await other.getByLabel('接收后的同事名称').fill('麦子')
  // The time makes the folder's name differ from run to run, as lin is a fixed account.
  await chooseNewFolder(other, '林夏的 MacBook', `maizi-${Date.now()}`)
  await other.getByRole('button', { name: '确认接收' }).click()
  for (const page of [signedIn, other]) await expect(page.getByText('转交完成')).toBeVisible()
  await signedIn.getByRole('button', { name: '关闭' }).click()
  // Seeing Leo first proves that the list is drawn; a count of zero would also pass on an empty
  // page.
  await expect(signedIn.getByRole('button', { name: 'Leo' }).first()).toBeVisible()
  await expect(signedIn.getByRole('button', { name: '小满' })).toHaveCount(0)
})

test('a colleague moves to another computer, unless the move is cancelled', async ({ sandbox, signedIn }) => {
  const { clock } = sandbox.world
  await openMenu(signedIn, '小满')
  await signedIn.getByRole('button', { name: '迁移到其他电脑' }).click()
  await chooseNewFolder(signedIn, 'Old ThinkPad', 'xiaoman')
  // hold returns the function that lets the clock run on. It is called only after 正在取消… has been
  // seen, so that state cannot pass unnoticed.
  const giveUp = clock.hold()
  await signedIn.getByRole('button', { name: '开始迁移' }).click()
  await signedIn.getByRole('button', { name: '取消迁移并恢复' }).click()
  await expect(signedIn.getByRole('button', { name: '正在取消…' })).toBeVisible()
  giveUp()
  await expect(signedIn.getByText('迁移已取消，原电脑上的同事已恢复。')).toBeVisible()

  const moveOn = clock.hold()
  // The computer and folder are not chosen again: a cancelled move has to keep them.
  await signedIn.getByRole('button', { name: '开始迁移' }).click()
  await expect(signedIn.getByRole('progressbar', { name: '迁移进度' })).toBeVisible()
  moveOn()
  await expect(signedIn.getByText('迁移完成')).toBeVisible()
  await signedIn.getByRole('button', { name: '完成', exact: true }).click()
  await signedIn.getByRole('button', { name: '小满' }).first().click({ button: 'right' })
  await expect(signedIn.getByText('电脑: Old ThinkPad')).toBeVisible()
})
