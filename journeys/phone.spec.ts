/*
 * Runs the app in the played shell of an Android phone, where plugins are replaced by an object on
 * the window that records calls and can emit events. The first test uses it for the Back key, the
 * second for a camera during which the app is ended. After each photo the tests have to find their
 * way back to the place that asked for it, as a user would.
 */
import type { Page } from '@playwright/test'
import { Conversation } from './Conversation.ts'
import { expect, signIn, tapUntil, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/**
 * What these tests use of the object the shell puts on the window: the plugin calls made so far,
 * and a way to raise a plugin's event.
 */
interface PlayedPhone {
  calls: { plugin: string; method: string }[]
  emit(plugin: string, event: string, data: object): void
}

const pressBack = (page: Page) =>
  page.evaluate(() => (window as unknown as { phone: PlayedPhone }).phone.emit('App', 'backButton', {}))

/**
 * Looks through all recorded calls, so once true it stays true until the page is loaded anew.
 * Check for false before the Back that should leave.
 */
const isMinimised = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { phone: PlayedPhone }).phone.calls.some(({ method }) => method === 'minimizeApp'),
  )

test('in a phone’s shell the sign-in outlives the app, and Back closes what is open and then leaves', async ({
  app,
  account,
  sandbox,
}) => {
  // Fetched apart from the browser, which would quietly repair a page that was cut off; the
  // closing tag shows that it came whole.
  const whole = await fetch(`${sandbox.url}/?shell=android`)
  expect(await whole.text()).toContain('</html>')
  await app.goto(`${sandbox.url}/?shell=android`)
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await app.getByRole('radio', { name: '账号密码' }).click()
  await app.getByRole('checkbox', { name: /记住密码/ }).check()
  await signIn(app, account)
  await app.reload()
  await expect(app.getByRole('navigation')).toBeVisible()

  await app.getByRole('button', { name: '更多', exact: true }).click()
  await expect(app.getByRole('menu')).toBeVisible()
  await pressBack(app)
  await expect(app.getByRole('menu')).toBeHidden()
  // The first Back was used up by the menu and must not leave the app as well.
  expect(await isMinimised(app)).toBe(false)
  await pressBack(app)
  await expect.poll(() => isMinimised(app)).toBe(true)
  expect(sandbox.faults().filter((fault) => !fault.account)).toEqual([])
})

test('a photo is in the composer that had asked for it, though Android ended the app while the camera was open', async ({
  app,
  account,
  sandbox,
}) => {
  // Gives the test three times the usual time, as the app starts again after each of its four
  // photos.
  test.slow()
  const chats = new Messenger(app)
  const ending = app.getByRole('button', { name: 'Take it, while the phone ends the app' })
  // Works for a chat as well as for the assistant, whose buttons have different names. The last
  // match is the one in the view opened latest.
  const takePhoto = async () => {
    await app
      .getByRole('button', { name: /^(更多|发送图片或文件)$/ })
      .last()
      .click()
    await app.getByRole('menuitem', { name: '拍照' }).click()
    await ending.click()
  }
  const remove = app.getByRole('button', { name: /^(移除|删除)/ })
  await app.goto(`${sandbox.url}/?shell=android`)
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(app, account, { remember: true })
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '在吗' })
  await chats.open(/在吗/)
  await takePhoto()
  // The app has started anew, so the chat must be opened again before its composer can show the
  // photo.
  await chats.open(/林夏/)
  await expect(remove).toBeVisible()

  await chats.back()
  await chats.tab('助理').click()
  await takePhoto()
  await expect(remove).toBeVisible()

  // The photo in the first composer of the assistant is taken out, so that the one found later can
  // only come from the conversation.
  await remove.click()
  await new Conversation(app).sayFirst('提问')
  const camera = app.getByRole('button', { name: '拍照', exact: true })
  await tapUntil(app.getByRole('button', { name: '添加图片' }), camera)
  await camera.click()
  await ending.click()
  await expect(remove).toBeVisible()

  sandbox.control({ action: 'organisation', account: account.username })
  // Called before the photo and again after it, because the restart leaves the form. The claim
  // must then still have the photo.
  const openClaim = async () => {
    await chats.tab('我的').click()
    await app.getByRole('button', { name: /^组织 / }).click()
    await app.getByRole('button', { name: '发起审批' }).click()
    await app.getByRole('button', { name: /报销/ }).click()
  }
  await openClaim()
  await app.getByRole('button', { name: /增加明细/ }).click()
  await app.getByRole('button', { name: '拍照/选图' }).click()
  await app.getByRole('button', { name: '拍照', exact: true }).click()
  await ending.click()
  await openClaim()
  await expect(app.getByText('photo.jpg')).toBeVisible()
})
