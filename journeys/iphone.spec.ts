import { Conversation } from './Conversation.ts'
import { expect, signIn, test } from './fixture.ts'

test('on an iPhone the assistant answers, and credits come from the App Store', async ({
  account,
  app: page,
  sandbox,
}) => {
  sandbox.control({ action: 'credits', account: account.username, credits: 1000 })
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
})
