import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

test('an announcement outlives a reload, and is sent once however the line breaks', async ({
  account,
  app: page,
  sandbox,
}) => {
  const { username } = account
  sandbox.control({ action: 'organisation', account: username, name: '云杉书店' })
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  const openEditor = async () => {
    await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
    await page.getByRole('button').filter({ hasText: '企业 · 团队' }).click()
    await button('公告').click()
    await button('发布公告').click()
  }
  await signIn(page, account, { remember: true })
  await openEditor()
  await page.getByLabel('标题').fill('周六停电')
  await page.getByLabel('正文').fill('请提前保存文件')
  await reloadSignedIn(page)
  await openEditor()
  await expect(page.getByLabel('正文')).toHaveValue('请提前保存文件')

  // The browser repeats the request by itself, and gets no answer to that either.
  const request = 'POST /app/oa/orgs/:org/announcements'
  sandbox.control({ action: 'hinder', account: username, request, times: 2 })
  const written: string[] = []
  page.on('request', (sent) => {
    if (sent.method() !== 'GET' && sent.url().includes('/announcements')) written.push(sent.method())
  })
  await button('发布').click()
  await expect(page.getByText('公告已发布，全员可见')).toBeVisible()
  await expect(page.getByRole('article').filter({ hasText: '周六停电' }).first()).toBeVisible()
  // What a browser makes of one request is for people to sort out: the app sends no second, and deletes nothing.
  expect(written).toEqual(['POST'])
})
