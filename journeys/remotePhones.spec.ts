/*
 * Runs the app as on an Android phone and follows notifications, earlier conversations and web
 * previews that concern a computer. `startOnPhone` opens and signs in, `tapNotification` then
 * leads to a conversation by its route. Some tests change the sandbox's state directly, before the
 * start to prepare a conversation or while the app runs to see whether it keeps up.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { assistantOf } from '../sandbox/assistant/assistantOf.ts'
import type { Sandbox } from '../sandbox/server.ts'
import { relayFilesOf } from '../sandbox/services/files/relayFiles.ts'
import { phonesOf } from '../sandbox/services/remote/phones/phones.ts'
import { endInWebKit, expect, signIn, test } from './fixture.ts'

/**
 * Taken from `signIn`, so the type follows whatever that function accepts.
 */
type Account = Parameters<typeof signIn>[1]

/**
 * The part of the page's `phone` object that the tests use to set options and send native events.
 */
interface PlayedPhone {
  setOption(name: string, value: string): void
  emit(plugin: string, event: string, data: object): void
}

async function startOnPhone(app: Page, sandbox: Sandbox, account: Account) {
  // The query selects the Android shell. The consent comes before the sign-in and has to be given
  // first.
  await app.goto(`${sandbox.url}/?shell=android`)
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(app, account)
}

/** Somebody taps a notification while the app is in the background. */
const tapNotification = (app: Page, route: string) =>
  app.evaluate((route) => {
    // The order matters: the app goes to the background, the route is set, and on becoming active
    // again the app finds it.
    const { phone } = window as unknown as { phone: PlayedPhone }
    phone.emit('App', 'appStateChange', { isActive: false })
    phone.setOption('route', route)
    phone.emit('App', 'appStateChange', { isActive: true })
  }, route)

test('a notification leads to the conversation about a phone; its steps read as short lines, and Back shows all phones', async ({
  app,
  account,
  sandbox,
}) => {
  await startOnPhone(app, sandbox, account)
  // The route names the computer and then the conversation, here `wsphone-till` on `pc-studio`.
  await tapNotification(app, 'workspace:pc-studio:wsphone-till')
  const message = app.getByRole('textbox', { name: /想在这台手机上完成什么|可补充/ })
  await message.fill('周六营业到 22 点，失败也行')
  await message.press('Enter')
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await expect(app.getByText('手机中途没有回应')).toBeVisible()
  await app.getByRole('button', { name: /查看过程/ }).click()
  await expect(app.getByText('打开 外卖后台', { exact: true })).toBeVisible()
  // The second of three steps failed, which leaves 3 − 2 = 1 that was not done.
  const failure = app.getByText('第 2/3 步：没点到 · 手机没有回应 · 后面 1 步没做')
  await expect(failure).toBeVisible()
  // The short line stays in the user's language; the error as it was raised is shown under the
  // details.
  await app.getByRole('button', { name: '详情' }).last().click()
  await expect(app.getByText('the phone does not answer (RELAY_TIMEOUT)')).toBeVisible()

  await test.step('what was switched elsewhere shows here', async () => {
    // The computer as the sandbox knows it, used below to change a setting without touching the
    // app.
    const computer = sandbox.world.accounts.get(account.username.toLowerCase())!.computerOf('pc-studio')!
    const models = app.getByRole('dialog', { name: '选择模型' })
    await app.getByRole('button', { name: '玉衡 Large 3' }).click()
    // The other one thinks as it likes.
    await models.getByRole('button', { name: '玉衡 Mini 3', exact: true }).click()
    // Opens the dialog again by the name of the new model, to reach the switch for its thinking.
    await app.getByRole('button', { name: '玉衡 Mini 3' }).click()
    const thinking = models.getByRole('switch')
    // The switch must be off first, or the change made from outside would prove nothing.
    await expect(thinking).not.toBeChecked()
    phonesOf(computer).configure('wsphone-till', { reasoningBudget: 4096 })
    await expect(thinking).toBeChecked()
    await app.keyboard.press('Escape')
  })

  // Leads to the list of phones although the app came here directly from a notification.
  await app.getByRole('button', { name: '返回' }).click()
  await expect(app.getByRole('button', { name: /湖滨店备用机/ })).toBeDisabled()
  await app.getByRole('button', { name: /Galaxy A15/ }).click()
  await expect(message).toBeVisible()
  // The phone opened from the list must not show the steps of the other one.
  await expect(app.getByText('外卖后台')).toBeHidden()
  await app.getByRole('button', { name: '返回' }).click()
  await app.getByRole('button', { name: '返回' }).click()
  await expect(app.getByRole('navigation')).toBeVisible()
})

test('in an earlier conversation, a film that came from a chat still plays', async ({
  app,
  account,
  sandbox,
}) => {
  const { world } = sandbox
  // The film lies with the relay as a file of a chat, not on the computer.
  const film = relayFilesOf(world).keep('走廊.mp4', readFileSync('sandbox/computer/corridor.mp4'))
  // The conversation holds the film merely as text: the line beginning with `im:` carries the
  // relay's id and the name, from which the app has to make something playable.
  const text = `看看这段\n\n[附件视频 · 用 watch_video 看,带上你想知道什么]\nim:${film.id} 走廊.mp4`
  const computer = world.accounts.get(account.username.toLowerCase())!.computerOf('pc-studio')!
  // Placed in the sandbox before the app starts, so the conversation is already an earlier one
  // when the notification opens it.
  assistantOf(computer).open({
    id: 'wsar-spring',
    world: 'workspace',
    title: '春天',
    cwd: computer.homeDir,
    messages: [{ id: 'm1', role: 'user', content: [{ type: 'text', text }], createdAt: Date.now() }],
  })
  await startOnPhone(app, sandbox, account)
  await tapNotification(app, 'workspace:pc-studio:wsar-spring')
  await app.getByRole('button', { name: /走廊\.mp4/ }).click()
  await expect(app.getByRole('dialog', { name: '走廊.mp4' })).toBeVisible()
})

test('a page of the computer’s development server works on the phone, and can’t reach the app', async ({
  app,
  account,
  sandbox,
}) => {
  await startOnPhone(app, sandbox, account)
  await app.getByRole('button', { name: '代码', exact: true }).click()
  await app
    .getByRole('button', { name: /Studio Mac/ })
    .first()
    .click()
  await app.getByRole('button', { name: '网页预览' }).click()
  await app.getByRole('button', { name: 'localhost:3000' }).click()

  // A frame locator looks the frame up anew at each use, so it still works after the reloads
  // below.
  const page = app.frameLocator('iframe[title="web preview"]')
  await endInWebKit(app, 'secure cookies without TLS')
  await page.getByLabel('Note').fill('milk & honey')
  await page.getByRole('button', { name: 'Add' }).click()
  await expect(page.getByRole('listitem')).toHaveText('milk & honey')
  await expect(page.getByText('Visit 2')).toBeVisible()
  // The status tells of the page's live connection: it reads `live` first and changes after the
  // ring without a reload.
  await expect(page.getByRole('status')).toHaveText('live')
  await page.getByRole('button', { name: 'Ring' }).click()
  await expect(page.getByRole('status')).toHaveText('rang 1')
  // Runs inside the previewed page. Reaching the app's document would return its title; a browser
  // that keeps the origins apart throws, and the name of the error comes back instead.
  const reached = await page.locator('body').evaluate(() => {
    try {
      return parent.document.title
    } catch (error) {
      return (error as Error).name
    }
  })
  expect(reached).toBe('SecurityError')

  // With the computer off, a reload must show an explanation inside the preview.
  sandbox.control({ action: 'online', account: account.username, device: 'pc-studio', online: false })
  await app.getByRole('button', { name: '刷新或打开' }).click()
  await expect(page.getByText('该电脑已离线')).toBeVisible()
  sandbox.control({ action: 'online', account: account.username, device: 'pc-studio', online: true })
  await app.getByRole('button', { name: '刷新或打开' }).click()
  // The note added before is back after the reload, so the preview reaches the same server again.
  await expect(page.getByText('milk & honey')).toBeVisible()
})
