/*
 * Tests forwarding messages from a group to friends and assistants, above all that nothing arrives
 * twice when an answer is lost. groupOf() lays out the group, Messenger and the sheet do the
 * choosing, and loseAnswer() makes a request succeed unheard. What arrived is read by sentTo()
 * straight from the sandbox’s memory, not from the page, so a duplicate that the app hides would
 * still be found. Other tests look at the sheet itself: steady rows, trouble in reading, and the
 * consent before an AI is sent something.
 */
import type { Page, Route } from '@playwright/test'
import type { Sandbox } from '../sandbox/server.ts'
import { chatsOf } from '../sandbox/services/messaging/Chats.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/** A group in which Lin has said when to meet. */
function groupOf(sandbox: Sandbox, account: string) {
  const order = { account, title: '读书会', members: ['lin', 'yuan'] }
  const { conv } = sandbox.control({ action: 'group', ...order }) as { conv: string }
  for (const text of ['周五见', '周六见', '周日见'])
    sandbox.control({ action: 'message', account, from: 'lin', conv, text })
}

/** What somebody has written in their chat with Lin, or with the assistant of a computer. */
function sentTo(sandbox: Sandbox, username: string, whom: { username: string } | { host: string }) {
  // The account is looked up under its name in lower case, whatever the case in which the test has
  // it.
  const me = sandbox.world.accounts.get(username.toLowerCase())!
  const chats = chatsOf(sandbox.world)
  // The presence of host decides between the two kinds of chat and also tells TypeScript which of
  // the two shapes it has.
  const chat =
    'host' in whom
      ? chats.private(me, { ...whom, name: '' })
      : chats.direct(me, sandbox.world.accounts.get(whom.username)!)
  // Keeps what this user sent and drops the replies, so that the tests can compare complete lists.
  return chat.messages.filter(({ sender }) => sender === me.name).map(({ body, type }) => ({ body, type }))
}

/** Lets the relay act on one request, whose answer gets lost on the way. */
async function loseAnswer(page: Page, path: RegExp) {
  const lose = async (route: Route) => {
    // The order matters: fetching first lets the relay carry out the forward, and aborting
    // afterwards makes it look failed. After this one time the route is gone, and the next try is
    // answered.
    await route.fetch()
    await route.abort()
  }
  await page.route(path, lose, { times: 1 })
}

// Makes two tests from the same steps. One by one, a receiver gets three messages and the added
// words, four in all; as one record it is a single message and the words, two in all.
for (const [name, action, expected] of [
  ['one by one', '逐条转发', ['周五见', '周六见', '周日见', '看看']],
  ['as one record', '合并转发', [expect.stringContaining('读书会的聊天记录'), '看看']],
] as const)
  test(`three messages reach a friend and an assistant ${name}, each once though an answer gets lost`, async ({
    signedIn: page,
    sandbox,
    account: { username },
  }) => {
    groupOf(sandbox, username)
    const chats = new Messenger(page)
    await chats.open(/读书会/)
    await chats.act('周五见', '多选', true)
    await chats.message('周六见').click()
    await chats.message('周日见').click()
    await page.getByRole('button', { name: action }).click()
    const sheet = page.getByRole('dialog', { name: '转发给' })
    await sheet.getByRole('checkbox', { name: '林夏' }).click()
    await sheet.getByRole('button', { name: /^我的助理/ }).click()
    await sheet.getByRole('checkbox', { name: /Studio Mac/ }).click()
    await sheet.getByPlaceholder('给这条加句话(选填)').fill('看看')
    // Set up right before sending, so the first forward request loses its answer while the one for
    // the other receiver is heard.
    await loseAnswer(page, /\/app\/im\/forward/)
    await sheet.getByRole('button', { name: '发送(2)' }).click()
    await page.getByRole('button', { name: '同意' }).click()
    await expect(sheet.getByRole('alert')).toContainText('已转发给 1 个,1 个失败；转发结果未知')
    // The receiver that was confirmed is no longer counted, so the button goes from 2 to 1 and the
    // retry concerns just the unclear one.
    await sheet.getByRole('button', { name: '发送(1)' }).click()
    await expect(sheet).toBeHidden()
    await expect(page.getByText('已转发给 1 个')).toBeVisible()
    const bodies = (whom: Parameters<typeof sentTo>[2]) =>
      sentTo(sandbox, username, whom).map(({ body }) => body)
    // The relay had already acted on the request whose answer was lost. Were the retry taken as a
    // new forward, one of these two lists would contain everything twice.
    expect(bodies({ username: 'lin' })).toEqual(expected)
    expect(bodies({ host: 'pc-studio' })).toEqual(expected)
  })

test('a forward that was under way when the app ended is confirmed, not repeated', async ({
  app: page,
  sandbox,
  account,
}) => {
  groupOf(sandbox, account.username)
  // The sign-in has to be remembered, as the app is reloaded in the middle of the forward.
  await signIn(page, account, { remember: true })
  const chats = new Messenger(page)
  const sheet = page.getByRole('dialog', { name: '转发给' })
  const forward = async () => {
    await chats.open(/读书会/)
    await chats.act('周五见', '转发')
    // The first try has brought him among the recent chats.
    await sheet.getByRole('checkbox', { name: '林夏' }).first().click()
    await sheet.getByRole('button', { name: '发送(1)' }).click()
  }
  await loseAnswer(page, /\/app\/im\/forward/)
  await forward()
  await expect(sheet.getByRole('alert')).toContainText('转发结果未知')
  await reloadSignedIn(page)
  // Choosing the same message and the same friend again after the restart makes the app ask. Going
  // on settles the earlier forward, so Lin still has one message.
  await forward()
  await page.getByRole('button', { name: '继续' }).click()
  await expect(sheet).toBeHidden()
  const toLin = () => sentTo(sandbox, account.username, { username: 'lin' }).map(({ body }) => body)
  expect(toLin()).toEqual(['周五见'])

  // forward() begins by opening the group from the list, so the chat has to be left first.
  await chats.back()
  await forward()
  await expect(sheet).toBeHidden()
  // With the earlier forward settled, the same choice counts as a new one. It goes out without a
  // question and adds a second message.
  expect(toLin()).toEqual(['周五见', '周五见'])
})

test('a chat that begins while somebody chooses moves nobody under their finger', async ({
  signedIn: page,
  sandbox,
  account: { username: account },
}) => {
  groupOf(sandbox, account)
  const chats = new Messenger(page)
  await chats.open(/读书会/)
  await chats.act('周五见', '转发')
  const sheet = page.getByRole('dialog', { name: '转发给' })
  const faces = sheet.getByRole('checkbox')
  await expect(sheet.getByRole('checkbox', { name: '林夏' })).toBeVisible()
  // Lets the sheet finish its own loading, which could otherwise move the rows and be mistaken for
  // the effect of the new chat.
  await page.waitForLoadState('networkidle')
  // The sheet may still be sliding in.
  const places = () =>
    faces.evaluateAll((all) => {
      const top = (element: Element) => element.getBoundingClientRect().y
      return all.map((one) => [
        one.ariaLabel,
        Math.round(top(one) - top(one.closest('[role=dialog], dialog')!)),
      ])
    })
  const before = await places()
  // The wait is set up before the new group exists, so the response that brings its title can’t
  // slip by. Bodies that can’t be read count as empty instead of failing the test.
  const told = page.waitForResponse(async (reply) => (await reply.text().catch(() => '')).includes('爬山'))
  sandbox.control({ action: 'message', account, from: 'lin', text: '在吗' })
  sandbox.control({ action: 'group', account, title: '爬山', members: ['lin'] })
  await told
  // The response has arrived, but the page may not have drawn it yet. Two animation frames give it
  // the chance to, since measuring at once could miss a row that moves.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
  expect(await places()).toEqual(before)
  // Opening the sheet afresh has to show the new group. This also proves that the app knew of it
  // and merely held it back.
  await sheet.getByRole('button', { name: '取消' }).click()
  await chats.act('周五见', '转发')
  await expect(sheet.getByRole('checkbox', { name: '爬山' })).toBeVisible()
})

test('whoever forwards is told that their bots couldn’t be read, until they can', async ({
  app: page,
  sandbox,
  account,
}) => {
  groupOf(sandbox, account.username)
  // Blocked before the sign-in, so that the app can’t have read the bots successfully at any
  // earlier moment.
  await page.route('**/app/im/bots', (route) => route.abort())
  await signIn(page, account)
  const chats = new Messenger(page)
  await chats.open(/读书会/)
  await chats.act('周五见', '转发')
  const trouble = page.getByRole('dialog', { name: '转发给' }).getByRole('alert')
  await expect(trouble).toContainText('会话和联系人没读全')
  // The block has to go before the tap on 重试, or the second reading would fail like the first.
  await page.unroute('**/app/im/bots')
  await trouble.getByRole('button', { name: '重试' }).click()
  await expect(trouble).toBeHidden()
})

test('an AI is given a message only after the user has agreed to the use of AI', async ({
  signedIn: page,
  sandbox,
  account: { username },
}) => {
  groupOf(sandbox, username)
  const chats = new Messenger(page)
  await chats.open(/读书会/)
  await chats.act('周五见', '转发给 AI', true)
  const sheet = page.getByRole('dialog', { name: '转发给 AI' })
  await sheet.getByRole('checkbox').first().click()
  await sheet.getByRole('button', { name: '确认转发' }).click()
  await page.getByRole('button', { name: '暂不' }).click()
  // Declining must leave the sheet usable with its choice intact, and the empty list below shows
  // that nothing had been sent ahead of the consent.
  await expect(sheet.getByRole('button', { name: '确认转发' })).toBeEnabled()
  expect(sentTo(sandbox, username, { host: 'pc-studio' })).toEqual([])
  await page.getByRole('button', { name: '同意' }).click()
  await page.getByRole('button', { name: '同意' }).click()
  await sheet.getByRole('button', { name: '确认转发' }).click()
  await expect(sheet).toBeHidden()
  expect(sentTo(sandbox, username, { host: 'pc-studio' })).toEqual([{ type: 'text', body: '周五见' }])
})

test('a video of the assistant reaches a friend by way of the phone when the computer may not pass it on', async ({
  signedIn: page,
  sandbox,
  account: { username },
}) => {
  const order = { action: 'refuse', account: username, device: 'pc-studio' }
  // The computer is told to refuse its own upload before the video is asked for, so the direct way
  // is closed when the forward begins.
  sandbox.control({ ...order, method: 'im.uploadSessionMedia', error: '未登录' })
  await new Messenger(page).tab('助理').click()
  const field = page.getByRole('textbox', { name: /发消息给 Pemberlo|可补充/ })
  await field.fill('视频')
  await field.press('Enter')
  await page.getByRole('button', { name: '同意' }).click()
  await expect(page.getByText('视频做好了')).toBeVisible()
  // Waits for the end of the answer, as the buttons are counted from the last one and more of them
  // could still appear.
  await expect(page.getByRole('button', { name: '停止' })).toBeHidden()
  // The last one belongs to the words below the video.
  await page.getByRole('button', { name: '转发', exact: true }).nth(-2).click()
  const sheet = page.getByRole('dialog', { name: '转发给' })
  await sheet.getByRole('checkbox', { name: '林夏' }).click()
  await sheet.getByRole('button', { name: '发送(1)' }).click()
  await expect(sheet).toBeHidden()
  // Lin must have received exactly one message, and it has to be the file itself. The name is
  // matched by its ending, since the rest isn’t fixed here.
  expect(sentTo(sandbox, username, { username: 'lin' })).toEqual([
    { type: 'file', body: expect.stringContaining('.mp4') },
  ])
})
