import { Conversation } from './Conversation.ts'
import { expect, signIn, test } from './fixture.ts'

test('on an iPhone the assistant answers, credits come from the App Store, and a refund has its minus', async ({
  account,
  app: page,
  sandbox,
}) => {
  sandbox.control({ action: 'credits', account: account.username, credits: 1000 })
  sandbox.control({ action: 'organisation', account: account.username })
  await page.goto(`${sandbox.url}/?shell=ios`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(page, account)
  const chat = await new Conversation(page).open()
  await chat.sayFirst('表格')
  await expect(chat.text('三种存储方式放在一起看')).toBeVisible()

  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await page.getByRole('button', { name: '充值', exact: true }).click()
  await page.getByRole('button', { name: /^1,000 积分/ }).click()
  await page.getByRole('button', { name: 'Buy', exact: true }).click()
  await expect(page.getByText('充值成功,余额已更新')).toBeVisible()
  expect(sandbox.world.accounts.get(account.username)?.credits).toBe(2000)

  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: /^组织 / }).click()
  await page.getByRole('button', { name: '发起审批' }).click()
  await page.getByRole('button', { name: /付款/ }).click()
  await page.getByLabel('收款方').fill('云杉印务')
  // The number pad of iPhones has none.
  await expect(page.getByLabel('金额')).not.toHaveAttribute('inputmode')
  await page.getByLabel('金额').pressSequentially('-3.5')
  await page.getByRole('button', { name: '提交' }).click()
  await page.getByRole('article').getByRole('button', { name: /付款/ }).click()
  await expect(page.getByText('人民币负叁元伍角')).toBeVisible()
})
