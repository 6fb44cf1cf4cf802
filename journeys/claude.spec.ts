/*
 * Walks through the native sessions of a Mac as a user would: finding them, starting one, carrying
 * one on with a picture, stopping it, and riding out an outage. The hook opens the page with the
 * extra tab before each test; the test then signs in and goes to the Mac, mostly through openMac.
 * What the user does goes through the small locator helpers, while the sandbox's controls and
 * clock decide what happens behind the page. Since sending a message does not wait for its effect,
 * the visible text is what paces the steps.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

/**
 * Read once when the module loads, by a path relative to the working directory, so the run has to
 * start in the directory that holds public/.
 */
const photo = { name: 'icon.png', mimeType: 'image/png', buffer: readFileSync('public/icon-512.png') }

/**
 * A plain string matches any accessible name that contains it, whatever the case. Where a longer
 * name could match too, use an anchored pattern or an exact name.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
/**
 * The field answers to two names, the second being about queueing the next message, so the same
 * locator also finds it when a message sent would have to wait.
 */
const field = (page: Page) => page.getByRole('textbox', { name: /Claude|排队发送下一条/ })
/** A message of the thread. */
const message = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text })

/**
 * Filling replaces any draft in the field. The promise resolves after the key press, not after
 * delivery, so callers must wait for a visible effect.
 */
async function say(page: Page, text: string) {
  await field(page).fill(text)
  await field(page).press('Enter')
}

/** The native sessions of the Mac; the app ships without their tab. */
async function openMac(page: Page) {
  // Needs a signed-in page on which the tab is offered, hence the query in the hook below.
  await button(page, '原生会话').click()
  await button(page, /^Studio Mac/).click()
}

test.beforeEach(({ app, sandbox }) => app.goto(`${sandbox.url}/?tabs=claude`))

test('the Macs are listed with their sessions, and what is chosen for a new one stays', async ({
  app,
  account,
  sandbox,
}) => {
  const setOnline = (online: boolean) =>
    sandbox.control({ action: 'online', account: account.username, device: 'pc-studio', online })
  await signIn(app, account)
  await button(app, '原生会话').click()
  await expect(app.getByText(/^Claude 原生会话目前仅支持/)).toBeVisible()
  // A hidden check passes at once on a page that has drawn nothing. The notice awaited just before
  // proves that the view is there.
  await expect(button(app, /ThinkPad/)).toBeHidden()
  await button(app, /^Studio Mac/).click()
  await expect(button(app, /^按月汇总开销.*沙箱会话 · 仅查看/)).toBeVisible()

  setOnline(false)
  // The list is asked for again by hand here, and that request brings up the error.
  await button(app, '刷新').click()
  await expect(app.getByText('加载失败：该电脑已离线')).toBeVisible()
  setOnline(true)
  // Nobody presses refresh this time: the error has to go by itself once the computer is back.
  await expect(app.getByText('加载失败：该电脑已离线')).toBeHidden()

  const begin = async () => {
    await button(app, /新建 Claude 对话/).click()
    await button(app, '在此目录开始对话').click()
  }
  await begin()
  // The button is named after the current choice, so this name also proves that nothing was chosen
  // before.
  await button(app, '默认模型 · 默认推理').click()
  await button(app, 'Sonnet 5.5').click()
  await button(app, 'Ultracode').click()
  await button(app, '关闭').click()
  // Two steps back lead to where begin can start over. No message was sent, so it is the choice
  // itself that has to last, not a session.
  await button(app, '返回').click()
  await button(app, '返回').click()
  await begin()
  // The entry "Sonnet 5.5" reads "sonnet 5 5" on this button. Matching ignores case but not the
  // dot, so the two spellings must be kept apart.
  await expect(button(app, 'sonnet 5 5 · Ultracode')).toBeVisible()
})

test('where there is room, a session stands beside the others', async ({ app, account }) => {
  // Set before signing in, so the app is laid out for the wide window from the start of the
  // session.
  await app.setViewportSize({ width: 1024, height: 768 })
  await signIn(app, account)
  await openMac(app)
  await expect(button(app, /^Studio Mac/)).toBeVisible()
  await button(app, /^首页图片被压扁/).click()
  // The computers give way, yet the next session is clicked without going back: the list of
  // sessions is what stays beside the open one.
  await expect(button(app, /^Studio Mac/)).toBeHidden()
  await expect(app.getByRole('navigation')).toBeVisible()
  await button(app, /^Old landing page/).click()
  await expect(app.getByText('原项目路径不存在，目前仅支持查看。')).toBeVisible()
  // A session whose project folder is gone can be read only, so it offers no field at all.
  await expect(field(app)).toBeHidden()
  await button(app, '返回').click()
  await expect(button(app, /^Studio Mac/)).toBeVisible()
})

test('a session on a Mac goes on with a picture, asks for leave and is stopped', async ({ app, account }) => {
  await signIn(app, account)
  await openMac(app)
  await button(app, /^首页图片被压扁/).click()
  await expect(app.getByText('放好了，三张按上传的顺序排')).toBeVisible()

  // Listening starts before the clicks and is awaited after them; otherwise the chooser could open
  // before anyone waits for it.
  const chooser = app.waitForEvent('filechooser')
  await button(app, '拍照或从相册选图').click()
  await button(app, '从相册选取').click()
  await (await chooser).setFiles([photo])
  await expect(button(app, '移除')).toBeVisible()
  await say(app, '这张也要权限')
  // Consent is asked for at the first message of this test; the second one below goes out without
  // it.
  await button(app, '同意').click()
  await expect(message(app, '这张也要权限').getByRole('img')).toBeVisible()
  await expect(app.getByText('git push origin main')).toBeVisible()
  await app.getByRole('button', { name: '允许', exact: true }).click()
  await expect(app.getByText('推上去了，一共 3 个提交。')).toBeVisible()
  // The turn must be over before the next message, which would otherwise join a queue instead of
  // starting a turn.
  await expect(button(app, '停止')).toBeHidden()

  await say(app, '慢慢来')
  await expect(app.getByText('npm run test:lint')).toBeVisible()
  await button(app, '停止').click()
  await expect(app.getByText('请求已中断')).toBeVisible()
  await expect(button(app, '停止')).toBeHidden()
})

test('a new session begins in a chosen folder once the user trusts it', async ({ app, account }) => {
  await signIn(app, account)
  await openMac(app)
  await button(app, /新建 Claude 对话/).click()
  await button(app, /^Music/).click()
  await button(app, '在此目录开始对话').click()
  await say(app, '问我')
  await expect(app.getByRole('dialog', { name: '信任此工作目录？' })).toContainText('/Music')
  // Refusing trust sends nothing and puts the words back in the field, so Enter alone is enough to
  // try again.
  await button(app, '取消').click()
  await expect(field(app)).toHaveText('问我')

  await field(app).press('Enter')
  await button(app, '信任并创建').click()
  await button(app, '同意').click()
  await button(app, /^SQLite/).click()
  await button(app, 'Markdown').click()
  await button(app, 'PDF').click()
  // Typed while the question is still open. Answering must neither send this draft nor clear it,
  // which is checked after the answer has arrived.
  await field(app).fill('还没写完')
  await button(app, '回答').click()
  await expect(app.getByText(/记下了。.*SQLite.*Markdown, PDF/)).toBeVisible()
  // The first message becomes the title of the session, here and in the list after going back.
  await expect(app.getByRole('heading', { name: '问我' })).toBeVisible()
  await expect(field(app)).toHaveText('还没写完')
  await button(app, '返回').click()
  await expect(button(app, /^问我/)).toBeVisible()
})

test('over an outage the turn goes on, and what was sent meanwhile follows it in order, once', async ({
  app,
  account,
  sandbox,
}) => {
  // The slow clock keeps the turn running through the outage, so that the two messages find
  // something to wait for.
  sandbox.world.clock.speed = 1
  await signIn(app, account, { remember: true })
  await openMac(app)
  await button(app, /^首页图片被压扁/).click()
  await say(app, '慢慢来')
  await button(app, '同意').click()
  await expect(app.getByText('npm run test:lint')).toBeVisible()
  await app.context().setOffline(true)
  await say(app, '第一条')
  await say(app, '第二条')
  await expect(app.getByText('联网后，打开本应用即送达')).toHaveCount(2)
  await field(app).fill('草稿')
  await app.context().setOffline(false)
  // Back online, both messages have moved from waiting for the network to waiting for the turn.
  // This is checked before the clock speeds up, since the queue empties when the turn ends.
  await expect(app.getByText('排队中')).toHaveCount(2)
  sandbox.world.clock.speed = 4

  await reloadSignedIn(app)
  await openMac(app)
  await button(app, /^首页图片被压扁/).click()
  await expect(field(app)).toHaveText('草稿')
  await expect(app.getByText('全部通过。')).toBeVisible()
  // One reply for each of the two queued messages. Waiting for both matters because the texts
  // below are read once, without retrying.
  await expect(app.getByText('看完了')).toHaveCount(2)
  // The pattern takes only articles that consist of nothing but these words, so the three user
  // messages remain. A message sent twice would show as a fourth entry, a swapped pair as a wrong
  // order.
  const words = await app
    .getByRole('article')
    .filter({ hasText: /^(慢慢来|第.条)$/ })
    .allTextContents()
  expect(words).toEqual(['慢慢来', '第一条', '第二条'])
})
