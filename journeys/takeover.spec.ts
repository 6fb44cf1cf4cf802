import type { Page } from '@playwright/test'
import { Conversation } from './Conversation.ts'
import { expect, reloadSignedIn, signIn, storedBy, test } from './fixture.ts'

/** All that the browser keeps for the app, and the page itself. */
const keptBy = async (page: Page) =>
  (await storedBy(page)) + (await page.evaluate(() => document.documentElement.outerHTML))

test('a private value reaches the assistant and leaves no trace on the phone', async ({
  app: page,
  account,
}) => {
  const said: string[] = []
  page.on('console', (message) => said.push(message.text()))
  await signIn(page, account, { remember: true })
  const chat = await new Conversation(page).open()
  await chat.sayFirst('私密')
  await page.getByRole('textbox', { name: '私密输入' }).fill('zebra-4815')
  await page.getByRole('button', { name: '安全提交' }).click()
  await expect(chat.text(/验证通过/)).toBeVisible()
  expect(await keptBy(page)).not.toContain('zebra')

  await reloadSignedIn(page)
  await chat.open()
  await expect(chat.text(/验证通过/)).toBeVisible()
  expect(await keptBy(page)).not.toContain('zebra')
  expect(said.join()).not.toContain('zebra')
})

test('a browser is taken over, left while its computer is away, taken again and given back', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  const computer = { account: account.username, device: 'pc-studio' }
  const chat = await new Conversation(page).open()
  await chat.sayFirst('接管')
  const take = page.getByRole('button', { name: '接管电脑端浏览器' })
  const handBack = page.getByRole('button', { name: '交回 AI' })
  const picture = page.getByRole('img', { name: '浏览器实时画面' })
  await take.click()
  await expect(handBack).toBeVisible()
  await take.click()
  await expect(picture).toBeVisible()

  sandbox.control({ action: 'online', ...computer, online: false })
  await expect(page.getByText('与电脑的连接暂时中断')).toBeVisible()
  await page.getByRole('button', { name: '返回' }).click()
  await expect(handBack).toBeHidden()
  sandbox.control({ action: 'online', ...computer, online: true })

  await page
    .getByRole('dialog')
    .getByRole('listitem')
    .getByRole('button', { name: /需要你回答/ })
    .click()
  await take.click()
  await expect(picture).toBeVisible()
  await handBack.click()
  await expect(page.getByText('这条请求已经结束，各端无需再回答。')).toBeVisible()
  await page.getByRole('button', { name: '关闭' }).click()
  await expect(chat.text(/谢谢，我接着做/)).toBeVisible()
})
