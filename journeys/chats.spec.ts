/*
 * Writes to friends and a group and checks that nothing is lost, doubled or mixed up when the
 * relay is cut off, the page reloads or the chat changes. The helpers act on whichever chat is
 * open, so openChat comes before say and waits until the field is there. What others send, and the
 * cut, are ordered from the sandbox.
 */
import type { Page } from '@playwright/test'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })
const field = (page: Page) => page.getByRole('textbox', { name: '发消息' })

/** A message of the open chat; the list beneath it shows the last one, too. */
const message = (page: Page, text: string) => page.locator('[data-seq]').filter({ hasText: text })

async function openChat(page: Page, name: RegExp) {
  await tab(page, '聊天').click()
  await page.getByRole('button', { name }).first().click()
  await expect(field(page)).toBeVisible()
}

async function say(page: Page, text: string) {
  await field(page).fill(text)
  await field(page).press('Enter')
}

test('a friend writes, is answered, and reads it', async ({ signedIn, sandbox, account }) => {
  const order = { action: 'message', account: account.username, from: 'lin' }
  sandbox.control({ ...order, text: '到哪了？' })
  // The count of unread messages is part of the tab's accessible name, so the 1 shows up there and
  // has to be gone after the chat was read.
  await expect(tab(signedIn, '聊天')).toHaveAccessibleName(/1/)
  await openChat(signedIn, /林夏/)
  await expect(message(signedIn, '到哪了？')).toBeVisible()
  await say(signedIn, '马上到')
  await expect(message(signedIn, '马上到')).toBeVisible()
  await expect(message(signedIn, '马上到').getByText('已读')).toBeVisible()
  // Her answer would be news to whoever has left.
  await expect(signedIn.locator('[data-seq="3"]')).toBeVisible()
  await signedIn.getByRole('button', { name: '返回' }).click()
  await expect(tab(signedIn, '聊天')).not.toHaveAccessibleName(/1/)
})

test('what is written while the relay is away arrives once, in its order, also after a reload', async ({
  app,
  sandbox,
  account,
}) => {
  const { world } = sandbox
  const { conv } = sandbox.control({
    action: 'group',
    account: account.username,
    title: '徒步',
    members: ['lin'],
  }) as { conv: string }
  await signIn(app, account, { remember: true })
  await openChat(app, /徒步/)
  // The relay is away for six seconds, in which the three messages are written and the page is
  // reloaded. They have to be kept by the browser to be sent at all.
  sandbox.control({ action: 'cut', account: account.username, ms: 6000 })
  for (const text of ['带水', '带伞', '带灯']) await say(app, text)
  await reloadSignedIn(app)
  // Reads what the relay has stored, not what the page shows, and only the account's own messages.
  const arrived = () =>
    chatsOf(world)
      .find(conv, world.accounts.get(account.username.toLowerCase())!)!
      .messages.filter(({ sender }) => sender === account.username.toLowerCase())
      .map(({ body }) => body)
  // Comparing the whole list checks the order and rules out doubles. The limit of 30 seconds
  // leaves room for the cut and for connecting again.
  await expect.poll(arrived, { timeout: 30_000 }).toEqual(['带水', '带伞', '带灯'])
  await openChat(app, /徒步/)
  // On the page, too, a message waiting to be sent and the one that arrived must have become one.
  for (const text of ['带水', '带伞', '带灯']) await expect(message(app, text)).toHaveCount(1)
})

test('a half-written message stays with its chat', async ({ app, sandbox, account }) => {
  for (const from of ['lin', 'yuan'])
    sandbox.control({ action: 'message', account: account.username, from, text: '在吗' })
  await signIn(app, account, { remember: true })
  await openChat(app, /林夏/)
  // Filled in but not sent. The other chat must not show this text, and it has to outlive both the
  // change of chat and the reload.
  await field(app).fill('其实我想说')
  await app.getByRole('button', { name: '返回' }).click()
  await openChat(app, /阿远/)
  await expect(field(app)).toHaveValue('')
  await reloadSignedIn(app)
  await openChat(app, /林夏/)
  await expect(field(app)).toHaveValue('其实我想说')
})
