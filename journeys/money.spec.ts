/*
 * Follows credits and sub-accounts through the pages where a user meets them: buying a package in
 * a second tab, seeing a fresh balance, and creating a member. The tests set balances in the
 * sandbox and then look at what the page makes of them. Coming back from another tab has to be
 * signalled by hand, through comeBack.
 */
import type { Page } from '@playwright/test'
import { expect, test } from './fixture.ts'

/**
 * exact counts for strings only; a RegExp is matched as written, which lets a caller give just the
 * start of a name.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const openMe = (page: Page) => page.getByRole('navigation').getByRole('button', { name: '我的' }).click()

/** Tabs of a browser without a screen are all in sight: the app is told that its user is back. */
const comeBack = async (page: Page) => {
  await page.bringToFront()
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
}

test('a package is paid for in a tab of its own, once, and the balance counts up on the return', async ({
  signedIn,
  account,
  sandbox,
}) => {
  sandbox.control({ action: 'credits', account: account.username, credits: 1000 })
  await openMe(signedIn)
  await button(signedIn, '充值').click()
  // The wait for the popup starts before the click, or a quick tab could be missed. The double
  // click must still open a single checkout, hence the two pages counted below: the app and one
  // checkout.
  const [checkout] = await Promise.all([
    signedIn.waitForEvent('popup'),
    button(signedIn, /^1,000 积分/).dblclick(),
  ])
  // Looking back before paying changes nothing.
  const asked = signedIn.waitForResponse(/\/api\/checkout\/confirm/)
  // The answer to this early look is awaited before paying, so it cannot be mistaken for the one
  // that follows the payment.
  await comeBack(signedIn)
  await asked
  await checkout.bringToFront()
  await checkout.getByRole('link', { name: 'Pay' }).click()
  await expect(checkout.getByText('Paid')).toBeVisible()
  expect(signedIn.context().pages()).toHaveLength(2)
  await checkout.close()
  await comeBack(signedIn)
  await expect(signedIn.getByText('充值成功,余额已更新')).toBeVisible()
  await expect(signedIn.getByText('2,000', { exact: true }).last()).toBeVisible()
  // 1000 set at the start plus one package of 1,000 gives 2000; a package credited twice would
  // give 3000.
  expect(sandbox.world.accounts.get(account.username)?.credits).toBe(2000)
})

test('whoever looks what is left after an assistant has worked isn’t shown what there was before', async ({
  signedIn,
  account,
  sandbox,
}) => {
  await openMe(signedIn)
  await expect(signedIn.getByText('12,850', { exact: true })).toBeVisible()
  await signedIn.getByRole('navigation').getByRole('button', { name: '聊天' }).click()
  // Written straight into the world, with no command sent, so the page learns of 9,000 only by
  // asking again when 我的 is opened.
  sandbox.world.accounts.get(account.username)!.credits = 9000
  await openMe(signedIn)
  await expect(signedIn.getByText('9,000', { exact: true })).toBeVisible()
})

test('a new member’s password is shown once, and opens the member’s account', async ({
  signedIn,
  account,
  onAnotherPhone,
}) => {
  await openMe(signedIn)
  await button(signedIn, /^企业子账号/).click()
  await button(signedIn, '创建子账号').click()
  await field(signedIn, '子账号名').fill('Alice')
  await field(signedIn, '初始密码').fill('heron-42-Maple')
  await button(signedIn, '创建').click()
  const credentials = signedIn.getByRole('dialog')
  const username = `${account.username}:alice`
  await expect(credentials.getByText(username, { exact: true })).toBeVisible()
  await expect(credentials.getByText('heron-42-Maple')).toBeVisible()
  await credentials.getByRole('button', { name: '关闭' }).first().click()
  await expect(button(signedIn, '更多操作')).toBeVisible()
  // Joins the page's markup and its local storage, so the password must have left both once the
  // dialog is closed.
  const kept = () => signedIn.evaluate(() => document.body.innerHTML + JSON.stringify(localStorage))
  await expect.poll(kept).not.toContain('heron-42-Maple')

  const member = await onAnotherPhone({ username, password: 'heron-42-Maple' })
  await openMe(member)
  await button(member, /^企业子账号/).click()
  await expect(member.getByText(/的子账号,消费共用主账号积分。/)).toContainText(account.username)
  await button(member, '返回').click()
  await button(member, '充值').click()
  await expect(member.getByText('子账号消费共用主账号积分,不能自己充值。')).toBeVisible()
  await expect(button(member, /积分/)).toHaveCount(0)
})
