import type { BrowserContext, Page } from '@playwright/test'
import { expect, signIn, signInKept, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** Ends the browser as a phone ends an app: all of its processes, at once. */
async function kill(context: BrowserContext) {
  const browser = context.browser()!
  const devTools = await browser.newBrowserCDPSession()
  const { processInfo } = await devTools.send('SystemInfo.getProcessInfo')
  const gone = new Promise((resolve) => context.once('close', resolve))
  for (const { id } of processInfo) process.kill(id, 'SIGKILL')
  await gone
}

test('what was done is done, though the app is killed some seconds later', async ({
  account,
  launchOptions,
  playwright,
  sandbox,
}, testInfo) => {
  test.slow()
  const start = async () => {
    const context = await playwright.chromium.launchPersistentContext(testInfo.outputPath('profile'), {
      ...launchOptions,
      viewport: { width: 390, height: 844 },
      locale: 'zh-CN',
      hasTouch: true,
    })
    await context.addInitScript(() => localStorage.setItem('tovra.a2hs.v1', '1'))
    const page = context.pages()[0]!
    await page.goto(sandbox.url)
    return { context, page, chats: new Messenger(page) }
  }
  /** The browser has written its small store by then, and does so again a minute later only. */
  const storeOnDisk = (page: Page) => page.waitForTimeout(7000)
  const killSoon = async ({ context, page }: { context: BrowserContext; page: Page }) => {
    await page.waitForTimeout(3000)
    await kill(context)
  }
  const notes = () => JSON.stringify(sandbox.control({ action: 'notes', account: account.username }))

  const first = await start()
  await signIn(first.page, account, { remember: true })
  await signInKept(first.page)
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '在吗' })
  await first.chats.open(/在吗/)
  await first.chats.field.fill('在路上')
  await storeOnDisk(first.page)
  await first.chats.field.press('Enter')
  await expect(first.chats.message('在路上')).toBeVisible()
  await expect(first.page.getByText('发送中')).toBeHidden()
  await first.chats.field.fill('十分钟')
  await killSoon(first)

  const second = await start()
  await second.chats.open(/林夏/)
  await expect(second.chats.field).toHaveValue('十分钟')
  await second.chats.back()
  await second.chats.tab('我的').click()
  await button(second.page, '个人笔记').click()
  await expect(button(second.page, '新建笔记')).toBeVisible()
  await storeOnDisk(second.page)
  await second.context.setOffline(true)
  await button(second.page, '新建笔记').click()
  await second.page.getByRole('textbox', { name: '标题' }).fill('开业清单')
  await button(second.page, '返回笔记列表').click()
  await killSoon(second)
  expect(notes()).not.toContain('开业清单')

  const third = await start()
  await expect.poll(notes).toContain('开业清单')
  await storeOnDisk(third.page)
  await third.chats.tab('我的').click()
  await button(third.page, '个人账号').click()
  await button(third.page, '退出登录').click()
  await expect(third.page.getByRole('textbox', { name: '账号' })).toHaveValue(account.username)
  await killSoon(third)

  const { page, context } = await start()
  await expect(page.getByRole('textbox', { name: '账号' })).toHaveValue(account.username)
  await context.close()
})
