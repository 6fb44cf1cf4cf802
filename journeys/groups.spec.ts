/*
 * Plays the end of a group on two phones at once: Lin hands it to the account, which removes Lin
 * and then dissolves it. The member lists stay open on both, so what one phone does has to reach
 * the other without reopening anything. The order is fixed, since the account can remove and
 * dissolve only after the handover.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const members = (page: Page) => page.getByRole('dialog', { name: /群成员/ })

async function openMembers(page: Page) {
  await page.getByRole('button', { name: '群设置' }).click()
  await page.getByRole('button', { name: /查看全部成员/ }).click()
}

test('a group changes hands, loses somebody and ends, and both people see it happen', async ({
  signedIn: mine,
  onAnotherPhone,
  sandbox,
  account: { username },
}) => {
  test.slow()
  const group = { title: '露营', members: ['lin', 'yuan'], text: '谁带帐篷？' }
  sandbox.control({ action: 'group', account: username, ...group })
  await new Messenger(mine).open(/露营/)
  await openMembers(mine)
  const his = await onAnotherPhone({ username: 'lin', password: 'sandbox-lin' })
  await new Messenger(his).open(/露营/)
  await openMembers(his)
  // The sandbox made the group in the account's name, yet Lin holds the rights at first.
  await expect(members(mine).getByRole('button', { name: '移出' })).toHaveCount(0)

  // The name and 转让 are separate buttons side by side, so the way from one to the other leads
  // through their parent.
  const me = members(his).getByRole('button', { name: new RegExp(username, 'i') })
  await me.locator('..').getByRole('button', { name: '转让' }).click()
  await his.getByRole('alertdialog').getByRole('button', { name: '转让' }).click()
  await expect(members(his).getByRole('button', { name: '移出' })).toHaveCount(0)

  // Yuan could be removed as well; the first button is Lin's, as the next two checks show.
  await members(mine).getByRole('button', { name: '移出' }).first().click()
  await expect(his.getByText('你已不在这个群')).toBeVisible()
  await expect(members(mine).getByText('林夏')).toHaveCount(0)

  await members(mine).getByRole('button', { name: '返回' }).click()
  await mine.getByRole('button', { name: '解散群聊' }).click()
  await mine.getByRole('alertdialog').getByRole('button', { name: '解散群聊' }).click()
  await expect(mine.getByRole('button', { name: '群设置' })).toHaveCount(0)
  await expect(mine.getByRole('button', { name: /露营/ })).toHaveCount(0)
})
