/*
 * Covers the ways into an account and out of it: password, phone code, renewal of an ended
 * session, sign-out and deletion. The helpers find fields and buttons by exact name, and
 * `provePhone` serves the flows that need a code. Troubles are made either in the browser, by
 * going offline or answering requests falsely, or in the sandbox, by cutting the connection,
 * ending the session or changing the password. Where a reload or a renewal must pass without the
 * form, the test signs in with `remember` first.
 */
import type { Page } from '@playwright/test'
import { smsCode } from '../sandbox/sms.ts'
import { expect, holdBack, reloadSignedIn, signIn, signInKept, storedBy, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/**
 * `exact` applies to names given as strings; a regular expression is matched as it is written.
 */
const field = (page: Page, name: string | RegExp) => page.getByRole('textbox', { name, exact: true })
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const tabs = (page: Page) => page.getByRole('navigation', { name: '主导航' })

/**
 * Gives `13` and nine more digits: the sum runs from 100000000 to just under 990000000, so the
 * length is always eleven. Random numbers keep tests from meeting on one account.
 */
const newNumber = () => `13${Math.floor(1e8 + Math.random() * 8.9e8)}`

async function provePhone(page: Page, number: string) {
  await field(page, '手机号').fill(number)
  await page.keyboard.press('Enter')
  // The code is inserted into whatever has the focus, so this has to wait until the field is
  // there.
  await expect(field(page, '验证码')).toBeFocused()
  // Arrives in one piece, as a paste would. The field must pick out the code although the text
  // holds a 10 as well.
  await page.keyboard.insertText(`【Pemberlo】验证码 ${smsCode}，10 分钟内有效。`)
  await page.keyboard.press('Enter')
}

test('a wrong password keeps the form; the right one comes back after a reload', async ({ app, account }) => {
  await app.getByRole('radio', { name: '账号密码' }).check()
  await field(app, '账号').fill(account.username)
  await app.keyboard.press('Enter')
  // Enter in the name field has moved the focus to the password, so this needs no click.
  await app.keyboard.type('wrong')
  await app.keyboard.press('Enter')
  await button(app, '同意并继续').click()
  await expect(app.getByRole('alert')).toHaveText('账号或密码不对')
  // The refused password stays in the field, where it can be corrected.
  await expect(field(app, '密码')).toHaveValue('wrong')

  await field(app, '密码').fill(account.password)
  await app.getByRole('checkbox', { name: /记住密码/ }).check()
  await field(app, '密码').press('Enter')
  await expect(tabs(app)).toBeVisible()
  const stored = await app.evaluate(() => JSON.stringify(Object.values(localStorage)))
  // A remembered password must not stand in `localStorage` in readable form.
  expect(stored).not.toContain(account.password)
  await reloadSignedIn(app)
  await expect(tabs(app)).toBeVisible()
})

test('without remembering, a reload asks again and knows the name only', async ({ signedIn, account }) => {
  await signedIn.reload()
  await expect(field(signedIn, '账号')).toHaveValue(account.username)
  await expect(field(signedIn, '密码')).toHaveValue('')
})

test('signing out asks first while a message waits to be sent', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  const me = tabs(page).getByRole('button', { name: '我的' })
  await me.click()
  await expect(button(page, '个人账号')).toBeVisible()

  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '在吗' })
  const chats = new Messenger(page)
  await chats.open(/在吗/)
  // The message stays unsent from here on, which is what makes the sign-out ask.
  await page.context().setOffline(true)
  await chats.say('路上')
  await expect(page.getByText('发送中')).toBeVisible()
  await chats.back()
  await me.click()
  await button(page, '个人账号').click()
  await button(page, /^退出登录/).click()
  const question = page.getByRole('alertdialog', { name: '退出登录' })
  await expect(question).toContainText('还有 1 条消息没有发出')
  await button(page, '取消').click()
  // Cancelling keeps the user signed in; the same button is then used again to go through with it.
  await expect(question).toBeHidden()

  await button(page, /^退出登录/).click()
  await button(page, '仍要退出').click()
  await expect(field(page, '账号')).toHaveValue(account.username)
  // The connection returns only after the form has shown, so the sign-out has to work without the
  // network.
  await page.context().setOffline(false)
})

test('a start without the relay goes on where the user is once it is back', async ({
  app,
  account,
  sandbox,
}) => {
  await signIn(app, account, { remember: true })
  // The minute is an upper bound: the second `cut`, which gives no time, ends it earlier.
  sandbox.control({ action: 'cut', account: account.username, ms: 60_000 })
  await reloadSignedIn(app)
  const banner = app.getByText('展示的是缓存内容')
  await expect(banner).toBeVisible()
  await tabs(app).getByRole('button', { name: '我的' }).click()
  await button(app, '个人账号').click()
  // Goes some screens deep while the cached content is shown, so that a return to the start screen
  // would be noticed.
  await button(app, /AI 服务提供方/).click()
  sandbox.control({ action: 'cut', account: account.username })
  await expect(banner).toBeHidden()
  await expect(app.getByRole('heading', { name: 'AI 服务提供方' })).toBeVisible()
})

test('a session that ends while somebody writes goes on by itself, and so do they', async ({
  app,
  account,
  sandbox,
}) => {
  await signIn(app, account, { remember: true })
  // The renewal asks nobody for a password, so the remembered sign-in has to be in place before
  // the session is ended.
  await signInKept(app)
  const hear = (text: string) =>
    sandbox.control({ action: 'message', account: account.username, from: 'lin', text })
  hear('在吗')
  const chats = new Messenger(app)
  await chats.open(/在吗/)
  await chats.field.fill('今晚')

  // Keeps the request for the renewal waiting until `letIn` is called, which leaves time to type
  // in between.
  const letIn = await holdBack(app, '**/login')
  // Set up before the session is ended; started afterwards, the wait could miss the request.
  const asked = app.waitForRequest('**/login')
  sandbox.control({ action: 'expire', account: account.username })
  await asked
  await app.keyboard.type('七点')
  const renewed = app.waitForResponse('**/login')
  letIn()
  await renewed
  await app.keyboard.type('见')
  await app.keyboard.press('Enter')
  // The text was typed before, during and after the renewal: `今晚`, `七点` and `见`. One whole message
  // proves that neither the draft nor the focus was lost.
  await expect(chats.message('今晚七点见')).toBeVisible()
  await expect(app.getByText('发送中')).toBeHidden()
  // Messages must come in again too, not just go out.
  hear('好的')
  await expect(chats.message('好的')).toBeVisible()
})

test('a session that ends behind a hotel’s sign-in page is renewed once the relay answers', async ({
  app,
  account,
  sandbox,
}) => {
  await signIn(app, account, { remember: true })
  await signInKept(app)
  const page = { contentType: 'text/html', body: '<!doctype html><h1>Wi-Fi</h1>' }
  // Each path gives the hotel's page once; later requests reach the sandbox. The answer is a
  // success with HTML in it, so the app can't go by the status alone.
  for (const path of ['**/login', '**/account/e2e-key'])
    await app.route(path, (route) => route.fulfill(page), { times: 1 })
  const refused = app.waitForResponse('**/account/e2e-key')
  sandbox.control({ action: 'expire', account: account.username })
  await refused
  // A second request for the key shows that the app tried again by itself after the useless
  // answer.
  await app.waitForResponse('**/account/e2e-key')
  await new Messenger(app).open(/文件传输助手/)
})

test('a new number makes an account', async ({ app }) => {
  await app.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await provePhone(app, newNumber())
  await button(app, '新建账号').click()
  await expect(field(app, '账号')).toBeFocused()
  // Going back from the new account's form must lead to the choice again, and the form must open a
  // second time.
  await app.evaluate(() => history.back())
  await button(app, '新建账号').click()
  await expect(field(app, '账号')).toBeFocused()
  // The time in base 36 makes a short name that differs from run to run.
  await app.keyboard.type(`Mia${Date.now().toString(36)}`)
  await app.keyboard.press('Enter')
  await app.keyboard.type('long enough')
  await app.keyboard.press('Enter')
  await app.keyboard.type('long')
  await app.keyboard.press('Enter')
  await expect(app.getByRole('alert')).toHaveText('两次输入的密码不一致')
  // The repeated password was `long`, and the caret must still stand behind it: adding ` enough`
  // completes it without typing it anew.
  await app.keyboard.type(' enough')
  await app.keyboard.press('Enter')
  await tabs(app).getByRole('button', { name: '助理' }).click()
  await button(app, '连接我的电脑').click()
  await expect(app.getByRole('heading', { name: '使用说明' })).toBeVisible()
})

test('a code that somebody has looked up still counts, though the phone ended the app meanwhile', async ({
  app,
  sandbox,
}) => {
  const number = newNumber()
  // The account exists beforehand, so the code signs in to it and no new one is offered.
  sandbox.control({ action: 'account', phone: `+86${number}` })
  await app.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await field(app, '手机号').fill(number)
  await app.keyboard.press('Enter')
  await expect(field(app, '验证码')).toBeFocused()
  await app.reload()
  // No second code is asked for and the number is not typed again, so the step and its number must
  // have survived the reload.
  await field(app, '验证码').fill(smsCode)
  await app.keyboard.press('Enter')
  // The tick set before the reload doesn't count any more, so the agreement is asked for here.
  await button(app, '同意并继续').click()
  await expect(tabs(app)).toBeVisible()
})

test('a forgotten password is replaced', async ({ app, sandbox }) => {
  const number = newNumber()
  const account = sandbox.control({ action: 'account', phone: `+86${number}` }) as { username: string }
  await app.getByRole('radio', { name: '账号密码' }).check()
  await button(app, '忘记密码？').click()
  await expect(field(app, '手机号')).toBeFocused()
  await app.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await provePhone(app, number)
  // The proven number must lead to the account's name, which the user never typed.
  await expect(field(app, '账号')).toHaveValue(account.username)
  await expect(field(app, /^新密码/)).toBeFocused()
  await app.keyboard.type('a new secret')
  await app.keyboard.press('Enter')
  await expect(tabs(app)).toBeVisible()
})

test('a password that was changed elsewhere leads back to the sign-in, which says so', async ({
  signedIn,
  account,
  sandbox,
}) => {
  sandbox.control({ action: 'password', account: account.username, password: 'changed elsewhere' })
  await expect(signedIn.getByText('密码已在其他设备修改，请重新登录')).toBeVisible()
  // Goes through the form with the new password, so the account must be usable at once after the
  // notice.
  await signIn(signedIn, { ...account, password: 'changed elsewhere' })
})

test('a message that waits outlives a password that was changed elsewhere', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '在吗' })
  const chats = new Messenger(page)
  await chats.open(/在吗/)
  await page.context().setOffline(true)
  await chats.say('路上')
  await expect(page.getByText('发送中')).toBeVisible()
  // Changed while the phone is offline, so the app learns of it with the message still waiting.
  sandbox.control({ action: 'password', account: account.username, password: 'changed elsewhere' })
  await page.context().setOffline(false)
  await expect(page.getByText('密码已在其他设备修改，请重新登录')).toBeVisible()
  await signIn(page, { ...account, password: 'changed elsewhere' })
  await chats.open(/林夏/)
  await expect(chats.message('路上')).toBeVisible()
  // The message has to be sent after the new sign-in, not merely shown again.
  await expect(page.getByText('发送中')).toBeHidden()
})

test('a lost network is told, and the same form goes through once it is back', async ({ app, account }) => {
  await app.getByRole('radio', { name: '账号密码' }).check()
  await field(app, '账号').fill(account.username)
  await field(app, '密码').fill(account.password)
  await app.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await app.context().setOffline(true)
  await button(app, '登录并连接').click()
  await expect(app.getByRole('alert')).toContainText('连不上服务器')
  await app.context().setOffline(false)
  // Nothing is filled in again: the failed attempt must have kept the form as it was.
  await button(app, '登录并连接').click()
  await expect(tabs(app)).toBeVisible()
})

test('an account without a phone number has to bind one', async ({ app, sandbox }) => {
  const account = sandbox.control({ action: 'account', bindRequired: true }) as {
    username: string
    password: string
  }
  await app.getByRole('radio', { name: '账号密码' }).check()
  await field(app, '账号').fill(account.username)
  await field(app, '密码').fill(account.password)
  await app.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await button(app, '登录并连接').click()
  const gate = app.getByRole('dialog', { name: '验证一次手机号' })
  // The dialog must not give way to Escape, because the account can't be used before a number is
  // bound.
  await app.keyboard.press('Escape')
  await expect(gate).toBeVisible()
  // This dialog has an agreement of its own, apart from the one ticked on the sign-in form.
  await gate.getByRole('checkbox').check()
  await provePhone(app, newNumber())
  await expect(gate).toBeHidden()
  await expect(tabs(app)).toBeVisible()
  expect(sandbox.faults(account.username)).toEqual([])
})

test('a sign-out shows in every window, and the account can come back at once', async ({
  app,
  account,
  sandbox,
}) => {
  await signIn(app, account, { remember: true })
  await signInKept(app)
  // A page of the same context shares its storage, as a second window of one browser does.
  const other = await app.context().newPage()
  await other.goto(sandbox.url)
  await expect(tabs(other)).toBeVisible()

  await app.bringToFront()
  await tabs(app).getByRole('button', { name: '我的' }).click()
  await button(app, '个人账号').click()
  await button(app, '退出登录').click()
  // Nothing is done in the other window; it must leave the account by itself.
  await expect(button(other, '登录并连接')).toBeVisible()
  // The remembered password is filled in again, but the button that would reveal it must be
  // missing.
  await expect(field(app, '密码')).toHaveValue(account.password)
  await expect(button(app, '显示密码')).toBeHidden()
  await signIn(app, account)
  await reloadSignedIn(app)
  await expect(tabs(app)).toBeVisible()
})

test('the use of AI is agreed to and withdrawn under "me"', async ({ signedIn }) => {
  await tabs(signedIn).getByRole('button', { name: '我的' }).click()
  await button(signedIn, '个人账号').click()
  await button(signedIn, /AI 服务提供方/).click()
  await button(signedIn, '同意').click()
  await expect(signedIn.getByText(/你已于 .* 同意/)).toBeVisible()
  await button(signedIn, '撤回同意').click()
  await signedIn.getByRole('alertdialog').getByRole('button', { name: '撤回同意' }).click()
  await expect(button(signedIn, '同意')).toBeVisible()
  await button(signedIn, '返回').click()
  // The entry in the account's list must show the withdrawal as well, not just the screen where it
  // was made.
  await expect(button(signedIn, /AI 服务提供方/)).toContainText('未同意')
})

test('an account that its owner deletes leaves nothing on the phone', async ({
  signedIn,
  account,
  sandbox,
}) => {
  await tabs(signedIn).getByRole('button', { name: '助理' }).click()
  await expect(signedIn.getByText('我是沙盒里的模拟助理')).toBeVisible()
  // Leaves an unsent draft behind, which the deletion has to remove together with the
  // conversation.
  await signedIn.getByRole('textbox', { name: /发消息/ }).fill('half a thought')
  await tabs(signedIn).getByRole('button', { name: '我的' }).click()
  await button(signedIn, '个人账号').click()
  await button(signedIn, '注销账号').click()
  const last = button(signedIn, '永久注销')
  // The confirmation accepts the name in capitals; the button stays disabled because the password
  // is still missing.
  await field(signedIn, /^确认注销请输入/).fill(account.username.toUpperCase())
  await expect(last).toBeDisabled()
  await field(signedIn, '当前登录密码').fill('wrong')
  await last.click()
  await expect(signedIn.getByRole('alert')).toHaveText('当前密码不对')
  await field(signedIn, '当前登录密码').fill(account.password)
  await last.click()
  await expect(field(signedIn, '手机号')).toBeVisible()
  expect(sandbox.world.accounts.has(account.username)).toBe(false)
  const traces = new RegExp(`${account.username}|half a thought|模拟助理`)
  // Polled because the storage may be emptied a little after the form shows. Name, draft and the
  // assistant's words must all be gone.
  await expect.poll(() => storedBy(signedIn)).not.toMatch(traces)
})

test('an account that is deleted where it must bind a phone leaves nothing', async ({ app, sandbox }) => {
  const account = sandbox.control({ action: 'account' }) as { username: string; password: string }
  await signIn(app, account, { remember: true })
  await tabs(app).getByRole('button', { name: '助理' }).click()
  await expect(app.getByText('我是沙盒里的模拟助理')).toBeVisible()
  await app.getByRole('textbox', { name: /发消息/ }).fill('half a thought')
  // Set directly in the sandbox once a conversation and a draft are stored, so the next start
  // meets the demand for a number with something to clean up.
  sandbox.world.accounts.get(account.username)!.bindRequired = true
  await reloadSignedIn(app)

  const gate = app.getByRole('dialog', { name: '验证一次手机号' })
  await button(app, '注销账号').click()
  // The dialog has to make room for the deletion, or the account could not be removed without
  // binding a phone.
  await expect(gate).toBeHidden()
  await field(app, /^确认注销请输入/).fill(account.username)
  await field(app, '当前登录密码').fill(account.password)
  await button(app, '永久注销').click()
  await expect(field(app, '手机号')).toBeVisible()
  expect(sandbox.world.accounts.has(account.username)).toBe(false)
  const traces = new RegExp(`${account.username}|half a thought|模拟助理`)
  await expect.poll(() => storedBy(app)).not.toMatch(traces)
})
