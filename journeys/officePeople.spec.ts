/*
 * Follows a new member from the invitation to owning the organisation, with the owner's page and
 * the member's phone open side by side. Each change is made on one of them, and the joining and
 * the handover are checked by what the member's phone then shows.
 */
import type { Sandbox } from '../sandbox/server.ts'
import { expect, test } from './fixture.ts'

const employ = (sandbox: Sandbox, account: string, people: number) =>
  sandbox.control({ action: 'organisation', account, people }) as { org: string }

test('an owner invites somebody, gives them a place and hands the organisation over', async ({
  account,
  onAnotherPhone,
  sandbox,
  signedIn: page,
}) => {
  employ(sandbox, account.username, 300)
  const other = sandbox.control({ action: 'account' }) as typeof account
  const openOffice = async (phone: typeof page) => {
    await phone.getByRole('navigation').getByRole('button', { name: /^我/ }).click()
    await phone.getByRole('button', { name: /^组织 / }).click()
  }
  await openOffice(page)
  await page.getByRole('button', { name: '成员', exact: true }).click()
  await page.getByRole('button', { name: '邀请', exact: true }).click()
  // A space in front and capital letters, as a phone's keyboard tends to add them: the invitation
  // must still reach the right account.
  await page.getByRole('textbox', { name: /对方用户名/ }).fill(` ${other.username.toUpperCase()}`)
  await page.getByRole('dialog').getByRole('button', { name: '邀请', exact: true }).click()
  await expect(page.getByText('已发出邀请 —— 等对方接受')).toBeVisible()

  const theirs = await onAnotherPhone(other)
  await openOffice(theirs)
  await theirs.getByRole('button', { name: '加入' }).click()
  // The 300 from the founding and the one who just joined.
  await expect(theirs.getByText(/成员 · 301/)).toBeVisible()

  await page.getByRole('button', { name: /^未分部门/ }).click()
  await page.getByRole('button', { name: `${other.username} · 成员详情` }).click()
  await page.getByRole('button', { name: '设置部门' }).click()
  await page.getByRole('button', { name: '研发部' }).click()
  // This list holds those without a department, so somebody who was given one has to disappear
  // from it.
  await expect(page.getByRole('button', { name: `${other.username} · 成员详情` })).toBeHidden()
  await page.getByRole('button', { name: '返回组织成员' }).click()
  await page.getByRole('button', { name: '返回', exact: true }).click()

  await page.getByRole('button', { name: '企业设置' }).click()
  await page.getByRole('searchbox').fill(other.username)
  await page.getByRole('button', { name: other.username }).click()
  await page.getByRole('button', { name: '转让', exact: true }).click()
  // An owner can dissolve but not leave; after the handover it is the other way round for this
  // user. The other phone must learn of it without a reload.
  await expect(page.getByRole('button', { name: '退出企业' })).toBeVisible()
  await expect(page.getByRole('button', { name: '解散企业' })).toBeHidden()
  await expect(theirs.getByText(/创建人 · 301/)).toBeVisible()
})
