/*
 * Checks conversations with an assistant that runs in the cloud: answering while the relay is cut
 * off, restarting, calling for attention from another conversation, and giving a home to a
 * colleague. The sandbox makes the cloud assistant before the account signs in, so the app finds
 * it at its first look. The first three tests reach it through openCloud, which picks it from the
 * list of assistants and computers; the last two use an account without computers and take shorter
 * ways. In each test the first message has to be followed by a consent before an answer comes.
 */
import type { Page } from '@playwright/test'
import type { Sandbox } from '../sandbox/server.ts'
import { expect, signIn, test } from './fixture.ts'

/**
 * The name of the field changes with the state of the conversation; the second alternative keeps
 * it findable when the first name is gone.
 */
const fieldOf = (app: Page) => app.getByRole('textbox', { name: /发消息给 Pemberlo|可补充/ })

/**
 * Leaves the page in the assistant's conversation and returns the id of the device that hosts it,
 * which later control calls need in order to address it.
 */
async function openCloud(app: Page, account: Parameters<typeof signIn>[1], sandbox: Sandbox) {
  const cloud = await sandbox.control({ action: 'cloud', account: account.username })
  await signIn(app, account)
  await app.getByRole('navigation').getByRole('button', { name: '助理' }).click()
  await app.getByRole('button', { name: /切换助理/ }).click()
  await app.getByRole('button', { name: '全部助理与电脑' }).click()
  await app.getByRole('button', { name: /^我的云 Nimbra/ }).click()
  // An older message of the conversation. Waiting for it keeps callers from typing before the
  // thread has loaded.
  await expect(app.getByText('我做事的时候你也可以接着发消息')).toBeVisible()
  return (cloud as { hostDeviceId: string }).hostDeviceId
}

test('an assistant in the cloud stands among the computers and answers without the relay’s socket', async ({
  app,
  account,
  sandbox,
}) => {
  await openCloud(app, account, sandbox)

  const field = fieldOf(app)
  // Like a user's typing, this ends with the key press; the caller waits for the answer.
  const say = async (text: string) => {
    await field.fill(text)
    await field.press('Enter')
  }
  await say('谢谢')
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()

  const outage = app.getByText('离线中,展示的是缓存内容')
  // Sixty seconds are meant to outlast the steps up to the next cut, so the whole exchange between
  // them happens without the relay.
  await sandbox.control({ action: 'cut', account: account.username, ms: 60_000 })
  await expect(outage).toBeVisible()
  // At this speed the long text is still being written when the stop button is pressed.
  sandbox.world.clock.speed = 1
  await say('长文')
  await expect(app.getByRole('heading', { name: /小工具/ })).toBeVisible()
  await app.getByRole('button', { name: '停止', exact: true }).click()
  // An older conversation was stopped, too.
  await expect(app.getByText('已停止').last()).toBeInViewport()
  await say('继续')
  await expect(app.getByText('好，接着刚才的做。上一步已经存好了，没有丢东西。')).toBeVisible()
  // The banner is still there after the answer, which proves that the answer did not come through
  // a connection that had quietly returned.
  await expect(outage).toBeVisible()

  // A cut without a duration takes the place of the long one, and the banner goes.
  await sandbox.control({ action: 'cut', account: account.username })
  await expect(outage).toBeHidden()
  // Both answers arrived during the outage. When the relay is back and the thread is matched with
  // it, neither may appear a second time.
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toHaveCount(1)
  await expect(app.getByText('好，接着刚才的做。上一步已经存好了，没有丢东西。')).toHaveCount(1)
})

test('what was typed outlives a restart of the assistant in the cloud', async ({ app, account, sandbox }) => {
  await openCloud(app, account, sandbox)
  await fieldOf(app).fill('谢谢')
  const more = app.getByRole('button', { name: '更多', exact: true })
  // Several buttons may carry this name; the one that also has it as its title opens the menu with
  // the restart.
  await more.and(app.getByTitle('更多', { exact: true })).click()
  await app.getByRole('menuitem', { name: '重启云 Nimbra' }).click()
  await app.getByRole('button', { name: '重启', exact: true }).click()
  // A restart takes longer than an ordinary step, hence the wait of up to thirty seconds.
  await expect(app.getByText(/^云 Nimbra 已重启/)).toBeVisible({ timeout: 30_000 })
  await expect(fieldOf(app)).toHaveText('谢谢')
  // Only Enter is pressed: the answer shows that the text kept over the restart can really be
  // sent, not just seen.
  await fieldOf(app).press('Enter')
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()
})

test('whoever talks to it learns that it waits in another conversation, and finds the way there and back', async ({
  app,
  account,
  sandbox,
}) => {
  const device = await openCloud(app, account, sandbox)
  // Describes a request for permission in a conversation other than the open one. The label is
  // what the user gets to read.
  const asked = {
    account: account.username,
    device,
    kind: 'permission',
    sessionId: 'trip',
    label: '周末出行',
  }
  await sandbox.control({ action: 'ask', ...asked })
  await expect(app.getByRole('status').filter({ hasText: '另一段对话在等你确认' })).toContainText('周末出行')
  await app.getByRole('button', { name: '去看看' }).click()
  await expect(app.getByText('另一段对话 · 周末出行')).toBeVisible()
  // The notice speaks of another conversation, so it has no place in the very one that waits.
  await expect(app.getByText('另一段对话在等你确认')).toBeHidden()
  await app.getByRole('button', { name: '回到主对话' }).click()
  await expect(app.getByText('我做事的时候你也可以接着发消息')).toBeVisible()
  // Nothing was answered over there, so the notice has to return with the main conversation.
  await expect(app.getByText('另一段对话在等你确认')).toBeVisible()
})

test('whoever has nothing but a plain assistant in the cloud talks to it', async ({ app, sandbox }) => {
  // The new account is used right away, without awaiting, because this action hands back its
  // result directly.
  const account = sandbox.control({ action: 'account', computers: false }) as Parameters<typeof signIn>[1]
  await sandbox.control({ action: 'cloud', account: account.username, plain: true })
  await signIn(app, account)
  await app.getByRole('navigation').getByRole('button', { name: '助理' }).click()
  // With nothing else to choose from, the tab leads straight to the conversation; no list has to
  // be passed as in openCloud.
  await fieldOf(app).fill('谢谢')
  await fieldOf(app).press('Enter')
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()
})

test('a colleague in the cloud is made, talked to, and rests with their assistant', async ({
  app,
  sandbox,
}) => {
  const account = sandbox.control({ action: 'account', computers: false }) as Parameters<typeof signIn>[1]
  await sandbox.control({ action: 'cloud', account: account.username })
  await signIn(app, account)
  const bar = app.getByRole('navigation', { name: '主导航' })
  await app.getByRole('button', { name: /^我的云 Nimbra/ }).click()
  await expect(app.getByRole('heading', { name: '我的工作空间' })).toBeHidden()
  await bar.getByRole('button', { name: 'AI同事' }).click()
  await app.getByRole('button', { name: '新建 AI 同事' }).click()
  const sheet = app.getByRole('dialog', { name: '添加为 AI 同事' })
  await sheet.getByLabel(/^名字/).fill('阿磊')
  await sheet.getByLabel(/^岗位/).fill('前端工程师')
  await sheet.getByRole('button', { name: '创建同事' }).click()
  // The name may stand on more than one button, and the first one opens the conversation.
  await app.getByRole('button', { name: /阿磊/ }).first().click()
  await fieldOf(app).fill('谢谢')
  await fieldOf(app).press('Enter')
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()
  const back = app.getByRole('button', { name: '返回' })
  await back.click()

  // From here on the computer is gone, but the app learns of it only some time later.
  await sandbox.control({ action: 'haltCloud', account: account.username, reason: 'oom' })
  // The steps are repeated until the app knows. If the first click still opens the conversation,
  // the notice fails to show within five seconds, and the next round goes back before it clicks
  // again. The short limits keep one failed round from using up the time of the test.
  await expect(async () => {
    // Whoever opens it before the phone knows finds the way back.
    if (await back.isVisible()) await back.click({ timeout: 5000 })
    await app.getByRole('button', { name: /阿磊/ }).click({ timeout: 5000 })
    await expect(app.getByText(/等它上线再打开这条对话/)).toBeVisible({ timeout: 5000 })
  }).toPass()
  await app.getByRole('button', { name: '同事操作' }).click()
  // A colleague cannot be deleted while the computer they live on is away.
  await expect(app.getByRole('button', { name: '删除同事' })).toBeDisabled()
})
