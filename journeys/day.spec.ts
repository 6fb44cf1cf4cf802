/*
 * Plays one long journey on a phone that loses its network twice. The sandbox first lays out a
 * group and a private message, and the page then opens an assistant question, a chat and a note
 * while still online. Offline, it goes on with the note, the group and the question. Back online,
 * it checks on the page and in the sandbox that everything arrived. The end cuts a remote desktop
 * connection and waits for it to recover by itself.
 */
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'
import { RemoteDesktop } from './RemoteDesktop.ts'

test('what somebody does all over the app while the network is gone is done once it is back', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  // Triples the time limit of the test, because one step below may by itself wait up to 60
  // seconds.
  test.slow()
  const about = { account: account.username }
  const context = page.context()
  const { conv } = sandbox.control({ action: 'group', ...about, title: '徒步', members: ['lin'] }) as {
    conv: string
  }
  sandbox.control({ action: 'messages', ...about, conv, count: 3 })
  sandbox.control({ action: 'message', ...about, from: 'lin', text: '周六去吗？' })
  const messenger = new Messenger(page)
  const assistant = await new Conversation(page).open()
  await assistant.sayFirst('提问')
  const answer = page.getByRole('button', { name: /记下来，只要一秒/ })
  await expect(answer).toBeVisible()
  await messenger.open(/^林夏/)
  await messenger.say('去')
  await messenger.back()
  await messenger.tab('我的').click()
  await page.getByRole('button', { name: '个人笔记', exact: true }).click()
  await page.getByRole('button', { name: '新建笔记', exact: true }).click()
  await page.getByRole('textbox', { name: '标题' }).fill('周六带什么')
  await page.keyboard.press('Enter')

  await context.setOffline(true)
  // Typed blindly with the keyboard, so the text goes wherever Enter in the title has left the
  // focus. Nothing may be clicked in between.
  await page.keyboard.type('水和伞')
  await page.getByRole('button', { name: '返回笔记列表' }).click()
  await page.getByRole('button', { name: '返回', exact: true }).click()
  await messenger.open(/^徒步/)
  // A chat that this phone has never shown isn’t an empty one.
  await expect(page.getByText('加载对话中…')).toBeAttached()
  await messenger.say('我带水')
  await messenger.back()
  await messenger.tab('助理').click()
  // The open question has to survive the loss of the network, as it is answered further down,
  // after the computer shows as online again.
  await expect(answer).toBeVisible()

  await context.setOffline(false)
  await expect(page.getByRole('button', { name: /^Studio Mac · 在线/ })).toBeVisible()
  await answer.click()
  await expect(assistant.text(/我已经记进项目说明里了/)).toBeVisible()
  // The page doesn’t show when the note has reached the other side, so the sandbox is asked
  // repeatedly. Searching the whole answer as text spares the test from knowing its shape.
  await expect.poll(() => JSON.stringify(sandbox.control({ action: 'notes', ...about }))).toContain('水和伞')
  await messenger.open(/^徒步/)
  // Three messages were laid out at the start and one was written offline: 3 + 1 = 4. A second
  // delivery of 我带水 would make it 5.
  await expect(messenger.thread).toHaveCount(4)
  await expect(messenger.message('我带水').getByRole('button', { name: /^已读/ })).toBeVisible()
  await messenger.back()

  await messenger.tab('代码').click()
  const desktop = await new RemoteDesktop(page, sandbox, account.username).open()
  await context.setOffline(true)
  // The browser's offline mode leaves pictures alone.
  desktop.order('remoteConnection', { event: 'drop' })
  // Each of its tries to connect anew may wait for an answer.
  await expect(page.getByText('暂时无法连接')).toBeVisible({ timeout: 60_000 })
  await context.setOffline(false)
  await desktop.expectConnected()
})
