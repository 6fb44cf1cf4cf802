/*
 * Runs the app in its iOS shell, which the address selects, through a purchase, a payment request
 * and taps on notifications. The sandbox prepares credits, an organisation and messages before the
 * page opens. What the screen can't prove is read elsewhere: the balance from the sandbox's
 * accounts, and what counts as read from the requests that the page sends.
 */
import { Conversation } from './Conversation.ts'
import { expect, holdBack, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('on an iPhone the assistant answers, credits come from the App Store, and a refund has its minus', async ({
  account,
  app: page,
  sandbox,
}) => {
  // A known start: these 1000 and the 1,000 bought make the 2000 checked below, so the reply in
  // between costs nothing.
  sandbox.control({ action: 'credits', account: account.username, credits: 1000 })
  sandbox.control({ action: 'organisation', account: account.username })
  await page.goto(`${sandbox.url}/?shell=ios`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(page, account)
  const chat = await new Conversation(page).open()
  await chat.sayFirst('表格')
  await expect(chat.text('三种存储方式放在一起看')).toBeVisible()

  await page.getByRole('navigation').getByRole('button', { name: /^我的/ }).click()
  await page.getByRole('button', { name: '充值', exact: true }).click()
  await page.getByRole('button', { name: /^1,000 积分/ }).click()
  await page.getByRole('button', { name: 'Buy', exact: true }).click()
  await expect(page.getByText('充值成功,余额已更新')).toBeVisible()
  expect(sandbox.world.accounts.get(account.username)?.credits).toBe(2000)

  await page.getByRole('button', { name: '返回' }).click()
  await page.getByRole('button', { name: /^组织 / }).click()
  await page.getByRole('button', { name: '发起审批' }).click()
  await page.getByRole('button', { name: /付款/ }).click()
  await page.getByLabel('收款方').fill('云杉印务')
  // The number pad of iPhones has none.
  await expect(page.getByLabel('金额')).not.toHaveAttribute('inputmode')
  // Goes key by key, as typing does, so the minus has to get through at the moment it is typed;
  // fill would set the whole value at once.
  await page.getByLabel('金额').pressSequentially('-3.5')
  await page.getByRole('button', { name: '提交' }).click()
  await page.getByRole('article').getByRole('button', { name: /付款/ }).click()
  // The amount -3.5 in words: 负 for the minus, 叁元 for the 3 and 伍角 for the five tenths.
  await expect(page.getByText('人民币负叁元伍角')).toBeVisible()
})

test('what somebody writes while a notification leads elsewhere stays unread', async ({
  account,
  app: page,
  sandbox,
}) => {
  const { org } = sandbox.control({ action: 'organisation', account: account.username }) as { org: string }
  const write = (from: string, text: string) =>
    sandbox.control({ action: 'message', account: account.username, from, text }) as { conv: string }
  const { conv } = write('yuan', '开会了')
  write('lin', '在吗')
  await page.goto(`${sandbox.url}/?shell=ios`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(page, account)
  const chats = new Messenger(page)
  // Has to be called before the step that causes the request, since waitForRequest doesn't see
  // earlier ones. The address is tested first, so a body is parsed for read reports alone.
  const isRead = (seq: number) =>
    page.waitForRequest((request) => request.url().endsWith('/im/read') && request.postDataJSON().seq === seq)
  const first = isRead(1)
  await chats.open(/在吗/)
  await first

  // Starts after Lin's first message was reported, so the list holds what follows the
  // notifications.
  const told: unknown[] = []
  page.on('request', (request) => {
    if (request.url().endsWith('/im/read')) told.push(request.postDataJSON())
  })
  const recipient = sandbox.world.accounts.get(account.username)!.id
  // Holds back /account/me so that the tap is made but the app hasn't yet moved on. Lin's message
  // arrives in that gap, in the chat still in sight, and arrive then lets the answer through.
  // Without the hold, the app could be gone before the message came.
  const follow = async (data: object, text: string) => {
    const arrive = await holdBack(page, /\/account\/me/)
    await page.evaluate((data) => {
      const { phone } = window as unknown as { phone: { emit(...event: unknown[]): void } }
      const tap = { actionId: 'tap', notification: { id: 'notice', data } }
      phone.emit('PushNotifications', 'pushNotificationActionPerformed', tap)
    }, data)
    write('lin', text)
    await expect(chats.message(text)).toBeVisible()
    arrive()
  }
  await follow({ route: `oa-att:${org}:2026-06-01`, oaAtt: { recipient } }, '看到了吗')
  await expect(page.getByRole('heading', { name: '考勤' })).toBeVisible()
  // Lin's message was on the page for a moment, yet nothing was reported as read.
  expect(told).toEqual([])
  await page.getByRole('button', { name: '返回' }).first().click()
  // Back in the chat, the message is reported once. splice(0) takes the report out of the list, so
  // the next check starts from an empty one.
  await expect.poll(() => told.splice(0)).toHaveLength(1)

  await follow({ route: `im:${conv}`, recipient }, '急事，回我一下')
  await expect(chats.message('开会了')).toBeVisible()
  // Yuan's chat is reported with its own message, and Lin's urgent one is missing from the list:
  // it stays unread.
  await expect.poll(() => told).toEqual([{ conv, seq: 1 }])
})
