/*
 * Takes one account through a chat from its first message to its deletion, with cut lines, a
 * queue, a rewrite, a draft and a memory on the way. The steps share one page and one conversation
 * and can't be reordered: later counts rest on what earlier steps sent. Commands to the sandbox
 * bring about the failures, and the page's texts tell how the chat came through them.
 */
import type { Page } from '@playwright/test'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

/**
 * The field has another name while a reply is running. Both are accepted, so say works in either
 * state.
 */
const field = (page: Page) => page.getByRole('textbox', { name: /^(输入消息|运行中)/ })
/**
 * exact counts for strings only; a RegExp such as /^删除对话/ still finds longer names.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const message = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text })
/**
 * A missing stop button also means that no reply has begun, so something of the reply should be
 * seen before this is called.
 */
const idle = (page: Page) => expect(button(page, '停止')).toBeHidden({ timeout: 30_000 })

async function say(page: Page, text: string) {
  await field(page).fill(text)
  await field(page).press('Enter')
}

test('a chat needs no computer: it streams over a cut line, queues, is rewritten and remembers', async ({
  app: page,
  account,
  sandbox,
}) => {
  test.slow()
  sandbox.world.clock.speed = 1
  const order = (action: string, more = {}) => sandbox.control({ action, account: account.username, ...more })
  const tab = (name: string) => page.getByRole('navigation').getByRole('button', { name, exact: true })
  await page.goto(`${sandbox.url}/?tabs=claude+chat`)
  // Browsers give the body a margin of 8px, so 0px tells that the page's own styles are in force.
  await expect(page.locator('body')).toHaveCSS('margin', '0px')
  await signIn(page, account, { remember: true })
  await tab('纯聊天').click()

  await test.step('a reply goes on after its line was cut, and while another tab is in sight', async () => {
    await say(page, '慢慢讲讲湖')
    await button(page, '同意').click()
    await expect(page.getByText('多半是冰川走过以后留下的')).toBeVisible()
    // The first sentence is on the page and the later one is still to come, so the cut falls
    // within the reply.
    order('cutReply')
    await tab('我的').click()
    await tab('纯聊天').click()
    await expect(page.getByText('它把谷底磨深')).toBeVisible()
    await button(page, '停止').click()
    await idle(page)
  })

  await test.step('a message whose answer gets lost is sent once', async () => {
    order('hinder', { request: 'POST /app/chat/sessions/:id/messages' })
    await say(page, '再慢慢讲一遍')
    await expect(page.getByText('多半是冰川走过以后留下的')).toHaveCount(2)
    // A second sending would show as another article or as a message in the queue, hence both
    // checks.
    await expect(message(page, '再慢慢讲一遍')).toHaveCount(1)
    await expect(page.getByText('排队中')).toHaveCount(0)
  })

  await test.step('messages wait for the end of a reply, and can be changed meanwhile', async () => {
    // The reply of the step before is left running on purpose; without it nothing would have to
    // wait.
    await say(page, '画一张湖边的黄昏')
    await say(page, '记住，我喝茶')
    await expect(page.getByText('排队中')).toHaveCount(2)
    await button(page, '编辑').last().click()
    await page.getByRole('textbox', { name: '编辑', exact: true }).fill('记住，我喝咖啡不加糖')
    await button(page, '保存').click()
    // Stops just the running reply. The queue then goes on by itself, first with the picture, then
    // with the changed text.
    await button(page, '停止').click()
    await expect(page.getByText('画好了：黄昏的湖')).toBeVisible({ timeout: 30_000 })
    await expect(page.getByText('记住了：我喝咖啡不加糖')).toBeVisible({ timeout: 30_000 })
    await idle(page)
  })

  await test.step('a rewritten message takes the place of all that followed it', async () => {
    await message(page, '慢慢讲讲湖').getByRole('button', { name: '编辑消息' }).click()
    await page.getByRole('textbox', { name: '编辑消息' }).fill('早')
    await button(page, '保存并重跑').click()
    await button(page, '继续').click()
    await expect(page.getByText('你说的是「早」')).toBeVisible()
    await idle(page)
    // 早 and its answer are left; the second telling, the picture and the memory's message are
    // gone.
    await expect(page.getByRole('article')).toHaveCount(2)
  })

  await test.step('what was typed is there after a reload', async () => {
    await field(page).fill('还没写完')
    await reloadSignedIn(page)
    await expect(page.getByText('你说的是「早」')).toBeVisible()
    await expect(field(page)).toHaveText('还没写完')
  })

  await test.step('a memory is deleted with the second tap, a chat after a question', async () => {
    await button(page, '对话列表').click()
    await button(page, '我的记忆').click()
    // The memory outlives the rewrite that removed the message it came from.
    await expect(page.getByText('1 / 200')).toBeVisible()
    await button(page, '删除记忆').click()
    await button(page, '确认删除?').click()
    await expect(page.getByText('还没有记忆')).toBeVisible()
    await page.keyboard.press('Escape')
    await button(page, /^删除对话/).click()
    await button(page, '删除').click()
    await expect(page.getByText('还没有对话')).toBeVisible()
  })
})
