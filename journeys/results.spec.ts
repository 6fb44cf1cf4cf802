/*
 * Drives the app through the life of a workbench result: making one from a group message, reading
 * one shared from a different group, and passing one on. `sandbox.control` plants the groups and
 * messages, and the steps under test go through the interface. Outcomes are checked on the screen
 * and, in the first test, in the sandbox's own state as well, so that what the server holds is
 * compared too. In the sharing tests the link is planted before the chat with its sender is
 * opened.
 */
import { chatNamed } from '../sandbox/services/messaging/orders.ts'
import { workbenchOf } from '../sandbox/services/workbench/state.ts'
import { resultShareMarkdown } from '../src/shared/results/resultShare.ts'
import { expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('what was said in a group becomes a result: a message, its link, a part of it', async ({
  account,
  app,
  sandbox,
}) => {
  const { username } = account
  const { conv } = sandbox.control({
    action: 'group',
    account: username,
    title: '徒步',
    members: ['lin'],
  }) as { conv: string }
  const text = '集合地点改了 https://maps.example.cn/gate 早点到'
  const { seq } = sandbox.control({ action: 'message', account: username, from: 'lin', conv, text }) as {
    seq: number
  }
  await signIn(app, account)
  const chat = new Messenger(app)
  await chat.open(/徒步/)
  // Reads the group's results afresh from the sandbox at each call, which lets `expect.poll` wait
  // until the server has caught up. Accounts are looked up there by their lower-case name.
  const results = () => {
    const { world } = sandbox
    const bench = workbenchOf(chatNamed(world, world.accounts.get(username.toLowerCase())!, conv))
    return bench.results.map(({ sourceSeq, versions }) => ({ sourceSeq, text: versions[0]!.text }))
  }

  await chat.message('集合地点').getByText('集合地点').click({ button: 'right' })
  // Two quick clicks must make one result: the check below wants exactly one entry, holding the
  // whole message.
  await app.getByRole('button', { name: '加入成果' }).dblclick()
  await expect(app.getByText('已加入成果')).toBeVisible()
  expect(results()).toEqual([{ sourceSeq: seq, text }])

  await chat.message('集合地点').getByRole('link').first().click({ button: 'right' })
  await app.getByRole('dialog', { name: '消息操作' }).getByRole('button', { name: '更多' }).click()
  await app.getByRole('button', { name: '将链接加入成果' }).click()
  // The newest result stands first, so index 0 is now the link alone, without the words around it.
  await expect.poll(() => results()[0]).toEqual({ sourceSeq: seq, text: 'https://maps.example.cn/gate' })

  await chat.message('集合地点').getByText('早点到').click({ button: 'right' })
  await app.getByRole('button', { name: '划词' }).click()
  await app.getByRole('group', { name: '选择文字' }).getByRole('button', { name: '加入成果' }).click()
  await expect.poll(results).toHaveLength(3)
  // Which words end up selected is left open; the newest result just has to be a piece of the
  // message.
  expect(text).toContain(results()[0]!.text)
})

test('a result of another group can be read without its keys', async ({ account, sandbox, signedIn }) => {
  // The address carries a path and a token in its query. The preview must cut it down to
  // `files.example.cn`, while the words on both sides stay as they are.
  const text = '照片在 https://files.example.cn/a.zip?token=9f2c41，密码见公告'
  const share = { resultId: 'r1', conv: 'g:elsewhere', kind: 'text', title: '门店照片', text } as const
  const link = resultShareMarkdown({ ...share, groupName: '门店群' })
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: link })
  const chat = new Messenger(signedIn)
  await chat.open(/林夏/)
  await signedIn.getByRole('button', { name: '工作台成果：门店照片' }).click()
  const preview = signedIn.getByRole('dialog', { name: '门店照片' })
  await expect(preview).toContainText('照片在 files.example.cn，密码见公告')
  await expect(preview).toContainText('来自 门店群')
  await signedIn.keyboard.press('Escape')
  await expect(preview).toBeHidden()
})

test('a result that is passed on leads members of its group to it', async ({
  account,
  sandbox,
  signedIn,
}) => {
  const { username } = account
  const { conv } = sandbox.control({ action: 'busyWorkbench', account: username }) as { conv: string }
  const { world } = sandbox
  // The title is taken from the sandbox's first result, so the steps below depend on no fixed
  // wording.
  const [result] = workbenchOf(chatNamed(world, world.accounts.get(username.toLowerCase())!, conv)).results
  const title = result!.versions[0]!.title
  const text = resultShareMarkdown({ resultId: result!.id, conv, kind: 'text', title })
  sandbox.control({ action: 'message', account: username, from: 'lin', text })
  const chat = new Messenger(signedIn)
  await chat.open(/林夏/)
  await signedIn.getByRole('button', { name: `工作台成果：${title}` }).click()
  const detail = signedIn.getByRole('article', { name: '成果详情' })
  await expect(detail.getByRole('heading', { name: title })).toBeVisible()

  await detail.getByRole('button', { name: '返回' }).click()
  await signedIn.getByRole('button', { name: /^成果/ }).click()
  const card = signedIn.getByRole('article').filter({ hasText: title })
  await card.getByRole('button', { name: '分享到聊天' }).click()
  const recipients = signedIn.getByRole('dialog', { name: '转发给' })
  await recipients.getByRole('checkbox', { name: /林夏/ }).first().click()
  await recipients.getByRole('button', { name: /^发送/ }).click()
  await expect(recipients).toBeHidden()
  await signedIn.keyboard.press('Escape')
  await signedIn.getByRole('button', { name: '返回' }).first().click()
  // One card came from lin, the second from passing the result on to the same chat.
  await expect(signedIn.getByRole('button', { name: `工作台成果：${title}` })).toHaveCount(2)
})
