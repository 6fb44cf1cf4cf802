/*
 * Takes two phones through remote assistance between friends: an invitation that is declined, then
 * a request to control that is accepted, used and ended. ask and answer carry the request from one
 * page to the other, and the state in the sheet shows on both sides how far it got. The last check
 * is made on the friend's computer, where no session may be left.
 */
import type { Page } from '@playwright/test'
import { endInWebKit, expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const lin = { username: 'lin', password: 'sandbox-lin' }

const sheetOf = (page: Page) => page.getByRole('dialog', { name: '开始远程协助' })
const stateOn = (page: Page, state: string) => sheetOf(page).getByText(state, { exact: true })

async function ask(page: Page, direction: RegExp) {
  await page.getByRole('button', { name: '更多' }).last().click()
  await page.getByRole('menuitem', { name: '远程协助' }).click()
  await page.getByRole('radio', { name: direction }).check()
  await page.getByRole('button', { name: /^发送(邀请|申请)/ }).click()
  // Returns only when the request stands, so that the other phone has something to answer.
  await expect(stateOn(page, '等待接受')).toBeVisible()
}

const answer = (page: Page) => page.getByRole('button', { name: /等待接受/ }).click()

test('a friend helps on a computer only after he agreed, until one of the two ends it', async ({
  onAnotherPhone,
  sandbox,
  signedIn,
}) => {
  test.slow()
  const friend = await onAnotherPhone(lin)
  await new Messenger(signedIn).show('通讯录')
  await signedIn.getByRole('button', { name: /林夏/ }).first().click()
  await signedIn.getByRole('button', { name: '发消息' }).click()

  await test.step('a declined invitation offers no connection', async () => {
    await ask(signedIn, /请对方协助我/)
    const asked = new Messenger(signedIn).message('远程协助')
    await expect(asked.getByTitle(/.+/).first()).toBeVisible()
    await expect(sheetOf(signedIn)).toContainText('林夏 将操作你的电脑')
    await new Messenger(friend).open(/邀请你协助操作电脑/)
    await answer(friend)
    await expect(sheetOf(friend)).toContainText('Studio Mac')
    await friend.getByRole('button', { name: '暂不接受' }).click()
    for (const page of [signedIn, friend]) {
      await expect(stateOn(page, '已拒绝')).toBeVisible()
      // On neither side may a button be left that could still act on the declined request.
      await expect(sheetOf(page).getByRole('button', { name: /连接|接受|取消|结束/ })).toHaveCount(0)
      // The sheets have to be gone before the second request, whose state is read from a sheet of
      // the same name.
      await sheetOf(page).getByRole('button', { name: '关闭' }).last().click()
    }
  })

  await endInWebKit(signedIn, 'direct connections')
  await ask(signedIn, /申请控制对方/)
  await answer(friend)
  await friend.getByRole('button', { name: '同意并共享电脑' }).click()
  const desktop = signedIn.getByRole('dialog', { name: '远程桌面 · 林夏的 MacBook' })
  await expect(desktop.getByText(/^\d+ ms$/)).toBeVisible()
  await expect(sheetOf(friend)).toContainText(/正在操作你的电脑/)

  const question = signedIn.getByRole('alertdialog')
  // Going back asks first: 取消 leaves the connection running, and only 结束协助 the second time ends it
  // for both.
  await signedIn.goBack()
  await question.getByRole('button', { name: '取消' }).click()
  await expect(desktop.getByText(/^\d+ ms$/)).toBeVisible()
  await signedIn.goBack()
  await question.getByRole('button', { name: '结束协助' }).click()
  await expect(desktop).toHaveCount(0)
  for (const page of [signedIn, friend]) await expect(stateOn(page, '已结束')).toBeVisible()
  const screen = () => sandbox.control({ action: 'remoteScreen', account: 'lin', device: 'pc-lin' })
  await expect.poll(screen).toMatchObject({ sessions: [] })
})
