import type { Page } from '@playwright/test'
import { Conversation } from './Conversation.ts'
import { expect, holdBack, reloadSignedIn, signIn, storedBy, test } from './fixture.ts'

const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true })
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

test('an assistant stays open behind the other tabs, and Back from their list leads to it again', async ({
  signedIn,
}) => {
  await expect(heading(signedIn, '我的工作空间')).toBeVisible()
  await tab(signedIn, '助理').click()
  await button(signedIn, /切换助理/).click()
  await button(signedIn, '全部助理与电脑').click()
  await button(signedIn, /^Old ThinkPad/).click()
  await expect(tab(signedIn, '助理')).toHaveAttribute('aria-current', 'page')

  await tab(signedIn, '我的').click()
  await expect(heading(signedIn, '我的')).toBeVisible()
  await tab(signedIn, '助理').click()
  await button(signedIn, /^Old ThinkPad/).click()
  await button(signedIn, '全部助理与电脑').click()
  await expect(heading(signedIn, '我的助理')).toBeVisible()
  await expect(tab(signedIn, '助理')).toBeHidden()
  await button(signedIn, '返回').click()
  await expect(heading(signedIn, '我的助理')).toBeHidden()
  await expect(tab(signedIn, '助理')).toBeVisible()
})

test('a conversation that opens behind another tab belongs to its own computer', async ({ app, account }) => {
  await app.setViewportSize({ width: 1024, height: 768 })
  const arrive = await holdBack(app, /AssistantMainChat/)
  await signIn(app, account)
  await tab(app, '代码').click()
  await button(app, /^Old ThinkPad/).click()
  await tab(app, '助理').click()
  await tab(app, '代码').click()
  arrive()
  await expect(app.locator('.agent-chat')).toBeAttached()
  await tab(app, '助理').click()
  const chat = new Conversation(app)
  await chat.sayFirst('谢谢')
  const answer = chat.message('不客气。还有什么要一起看的吗？')
  await expect(answer).toBeVisible()
  await button(app, /^Old ThinkPad/).click()
  await expect(chat.message('我是沙盒里的模拟助理')).toBeVisible()
  await expect(answer).toHaveCount(0)
})

test('a computer that goes offline leaves its conversation open, one that is removed takes it along', async ({
  signedIn,
  account,
  sandbox,
}) => {
  const { username } = account
  const order = { account: username, device: 'pc-studio' }
  await tab(signedIn, '助理').click()
  await expect(button(signedIn, /^Studio Mac · 在线/)).toBeVisible()
  await expect(signedIn.getByText('我是沙盒里的模拟助理')).toBeVisible()
  sandbox.control({ action: 'online', ...order, online: false })
  await expect(button(signedIn, /^Studio Mac · 离线/)).toBeVisible()
  await expect(signedIn.getByText('我是沙盒里的模拟助理')).toBeVisible()

  sandbox.control({ action: 'push', account: username, frame: { t: 'hosts', hosts: [] } })
  await expect(heading(signedIn, '我的助理')).toBeVisible()
})

test('without a network the app starts with what the phone has, and goes on from there', async ({
  app,
  account,
  sandbox,
}) => {
  await signIn(app, account, { remember: true })
  await tab(app, '助理').click()
  const greeting = app.getByText('我是沙盒里的模拟助理')
  await expect(greeting).toBeVisible()
  // The phone writes its copy behind the screen.
  await expect.poll(() => storedBy(app)).toContain('我是沙盒里的模拟助理')

  sandbox.control({ action: 'cut', account: account.username, ms: 60_000 })
  await reloadSignedIn(app)
  await expect(app.getByText('离线中,展示的是缓存内容')).toBeVisible()
  await expect(greeting).toBeVisible()
  await expect(button(app, /^Studio Mac · 正在连接/)).toBeVisible()
  await app.getByRole('textbox').fill('接着')

  sandbox.control({ action: 'cut', account: account.username, ms: 0 })
  await expect(button(app, /^Studio Mac · 在线/)).toBeVisible()
  await expect(app.getByRole('textbox')).toHaveValue('接着')
})

test('the indicator of the tab bar is dragged to another tab', async ({ signedIn }) => {
  const middle = async (name: string) => {
    const { x, y, width, height } = (await tab(signedIn, name).boundingBox())!
    return [x + width / 2, y + height / 2] as const
  }
  const { mouse } = signedIn
  const from = await middle('代码')
  const to = await middle('我的')
  await mouse.move(...from)
  await mouse.down()
  await mouse.move(...to, { steps: 5 })
  await mouse.up()
  await expect(heading(signedIn, '我的')).toBeVisible()
  await expect(tab(signedIn, '我的')).toHaveAttribute('aria-current', 'page')
})

test('computers are renamed, updated and removed', async ({ signedIn }) => {
  await button(signedIn, '电脑操作 · Studio Mac').click()
  await signedIn.getByRole('menuitem', { name: '改名' }).click()
  await signedIn.keyboard.type('书房')
  await signedIn.keyboard.press('Enter')
  await expect(button(signedIn, /^书房/)).toBeVisible()

  await button(signedIn, '更多').click()
  await signedIn.getByRole('menuitem', { name: '全部更新' }).click()
  const sheet = signedIn.getByRole('dialog', { name: '更新所有电脑' })
  await sheet.getByRole('button', { name: /^更新并重启 \d 台/ }).click()
  await expect(sheet.getByRole('button', { name: '已全部发出' })).toBeVisible()
  await expect(sheet.getByText('书房')).toBeVisible()
  await sheet.getByRole('button', { name: '关闭' }).last().click()

  await button(signedIn, /^离线设备/).click()
  await button(signedIn, '电脑操作 · build-server').click()
  await signedIn.getByRole('menuitem', { name: '移除' }).click()
  await signedIn.getByRole('menuitem', { name: '确认移除' }).click()
  await expect(signedIn.getByText('build-server')).toBeHidden()
})

test('with the keyboard alone one gets from tab to tab', async ({ signedIn }) => {
  await tab(signedIn, '代码').focus()
  await signedIn.keyboard.press('Tab')
  await signedIn.keyboard.press('Enter')
  await expect(tab(signedIn, '助理')).toHaveAttribute('aria-current', 'page')
  await expect(signedIn.getByRole('textbox')).toBeVisible()
  await expect(tab(signedIn, '助理')).toBeFocused()
})
