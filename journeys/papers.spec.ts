import { expect, test } from './fixture.ts'

test('an announcement whose answer got lost is published once', async ({
  account,
  sandbox,
  signedIn: page,
}) => {
  const { username } = account
  sandbox.control({ action: 'organisation', account: username, name: '云杉书店' })
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await page.getByRole('button').filter({ hasText: '企业 · 团队' }).click()
  await button('公告').click()
  await button('发布公告').click()
  await page.getByLabel('标题').fill('周六停电')
  await page.getByLabel('正文').fill('请提前保存文件')
  sandbox.control({
    action: 'hinder',
    account: username,
    request: 'POST /app/oa/orgs/:org/announcements',
    ms: 600_000,
  })
  await button('发布').click()
  await expect(page.getByText('公告已发布，全员可见')).toBeVisible({ timeout: 30_000 })
  await expect(page.getByRole('article').filter({ hasText: '周六停电' })).toHaveCount(1)
})
