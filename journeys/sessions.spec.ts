/*
 * Follows the sessions of a user's computers from the phone: listing, continuing, changing,
 * searching and starting them. The helpers at the top find things by their accessible names, and
 * `openComputer` comes first in most flows because sessions are reached through their computer.
 * The sandbox plays the computers and can take one offline or cut the user's connection. Tests
 * that reload the page sign in with `remember`, since they must come back without the form.
 */
import type { Page } from '@playwright/test'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })
/**
 * Anchored at the start, with room for the mark of a pinned session, so the title must lead the
 * button's name. The title goes into the pattern unescaped.
 */
const session = (page: Page, title: string) => button(page, new RegExp(`^(已置顶 )?${title}`))
const search = (page: Page) => page.getByRole('searchbox', { name: '搜索对话' })

async function openComputer(page: Page, computer: string, ...groups: string[]) {
  await button(page, new RegExp(`^${computer}`)).click()
  // The ending `展开` belongs to a folder that is still closed. For one that is already open this
  // would find nothing and wait until the test fails.
  for (const group of groups) await button(page, new RegExp(`^${group} · .* · 展开$`)).click()
}

/** Chooses from the menu of a session, which a long press opens too. */
async function choose(page: Page, title: string, item: string) {
  await session(page, title).click({ delay: 600 })
  await page.getByRole('menuitem', { name: item }).click()
}

test('a computer’s sessions stand under their folders, and one of them goes on where it was left', async ({
  signedIn,
  account,
  sandbox,
}) => {
  await openComputer(signedIn, 'Studio Mac', 'notes-app')
  await expect(button(signedIn, /^projects\/website · 2 个对话/)).toBeVisible()
  await expect(button(signedIn, /^Archive\/website · 1 个对话/)).toBeVisible()
  await session(signedIn, '没有网络也能保存笔记').press('Enter')
  await expect(signedIn.getByText('现在先写进本机')).toBeVisible()

  const field = signedIn.getByRole('textbox', { name: /发消息给 Pemberlo/ })
  // Opening the session with the keyboard has to put the caret into the message field at once.
  await expect(field).toBeFocused()
  await field.fill('谢谢')
  await field.press('Enter')
  await button(signedIn, '同意').click()
  await expect(signedIn.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()
  await button(signedIn, '返回').click()
  // The count includes the message just sent and its answer, so the list must have been refreshed
  // after the return.
  await expect(session(signedIn, '没有网络也能保存笔记')).toContainText('4 条消息')

  const order = { account: account.username, device: 'pc-studio', session: 'notes-offline' }
  // The title is changed on the computer's side; the open list has to follow without a reload.
  sandbox.control({ action: 'retitle', ...order, title: '离线笔记' })
  await expect(session(signedIn, '离线笔记')).toBeVisible()
})

test('what is changed on the phone is changed on the computer', async ({ app, account }) => {
  await signIn(app, account, { remember: true })
  await openComputer(app, 'Studio Mac', 'projects/website', 'notes-app')
  await choose(app, 'Newsletter sign-up', '置顶')
  await choose(app, 'Home page headline', '重命名对话')
  // Typed without a click: the rename field must already have the focus, and the new words must
  // lead the title.
  await app.keyboard.type('标题不再被截断')
  await app.keyboard.press('Enter')
  await expect(session(app, '标题不再被截断')).toBeVisible()
  await choose(app, '没有网络也能保存笔记', '删除对话')
  await button(app, '删除').click()
  await expect(session(app, '没有网络也能保存笔记')).toBeHidden()

  await reloadSignedIn(app)
  // No folder is named here, yet the sessions below must be visible, so the list has to come back
  // opened as it was.
  await openComputer(app, 'Studio Mac')
  await expect(button(app, /^已置顶 Newsletter sign-up/)).toBeVisible()
  await expect(session(app, '标题不再被截断')).toBeVisible()
  await expect(session(app, '修复笔记搜索')).toBeVisible()
  // Checked after the sessions above have shown up. On a list that is still loading, a missing
  // session would prove nothing.
  await expect(session(app, '没有网络也能保存笔记')).toBeHidden()
})

test('a search says how far it went, and nothing is changed behind the back of a computer that is away', async ({
  signedIn,
  account,
  sandbox,
}) => {
  await openComputer(signedIn, 'Studio Mac')
  await search(signedIn).fill('web site')
  // `exact` matters: the same words with a remark about a limited search behind them would
  // otherwise pass too.
  await expect(signedIn.getByText('找到 3 个对话', { exact: true })).toBeVisible()
  // This title holds neither of the words typed, so the search has to look at more than the
  // literal title.
  await expect(session(signedIn, '旧网站的图片太大')).toBeVisible()

  sandbox.control({ action: 'online', account: account.username, device: 'pc-studio', online: false })
  await expect(signedIn.getByText('离线 · 对话列表')).toBeVisible()
  await search(signedIn).fill('newsletter')
  // With the computer away the hits come from what was already loaded, and the message has to say
  // so.
  await expect(signedIn.getByText('找到 1 个对话（电脑连不上，只搜了已加载的）')).toBeVisible()
  await expect(button(signedIn, '新建对话')).toBeDisabled()
  await choose(signedIn, 'Newsletter', '置顶')
  await expect(signedIn.getByText('该电脑已离线')).toBeVisible()
  await choose(signedIn, 'Newsletter', '删除对话')
  await button(signedIn, '删除').click()
  await expect(signedIn.getByRole('alert')).toHaveText('删除失败:该电脑已离线')
  // The refused deletion must leave the session in the list.
  await expect(session(signedIn, 'Newsletter')).toBeVisible()
})

test('a computer of the first release shows its sessions, and says what it is too old for', async ({
  signedIn,
}) => {
  await openComputer(signedIn, 'Old ThinkPad', 'notes-app')
  await choose(signedIn, '没有网络也能保存笔记', '重命名对话')
  await signedIn.keyboard.type('新名字')
  await signedIn.keyboard.press('Enter')
  await expect(signedIn.getByText('对方电脑版本太旧，升级后才能改名')).toBeVisible()
  await button(signedIn, '取消').click()
  await search(signedIn).fill('笔记')
  // The limit is put down to the computer's old version here, not to a lost connection.
  await expect(signedIn.getByText('找到 2 个对话（电脑版本旧，只搜了已加载的）')).toBeVisible()
})

test('a new conversation begins in a folder that was just made, and what was typed there outlives the page', async ({
  app,
  account,
}) => {
  await signIn(app, account, { remember: true })
  await openComputer(app, 'Studio Mac')
  await button(app, '新建对话').click()
  await button(app, '新建文件夹').click()
  await app.getByPlaceholder('文件夹名').fill('recipes')
  await button(app, '在此目录开始对话').click()
  // A locator is looked up anew at each use, so this one still works after the reload.
  const field = app.getByRole('textbox', { name: /发消息给 Pemberlo/ })
  await field.fill('谢谢')

  await reloadSignedIn(app)
  await openComputer(app, 'Studio Mac')
  await button(app, '新建对话').click()
  await button(app, 'recipes').click()
  await button(app, '在此目录开始对话').click()
  // Nothing was sent before the reload. The draft must be found again under the same new folder.
  await expect(field).toHaveText('谢谢')
  await field.press('Enter')
  await button(app, '同意').click()
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()
  await button(app, '返回').click()
  await expect(button(app, /^recipes · 1 个对话 · 收起/)).toBeVisible()
  // The new session takes its first message as its title.
  await expect(session(app, '谢谢')).toBeVisible()
})

test('what was written without a connection leaves though its conversations were left, and begins new ones', async ({
  app,
  account,
  sandbox,
}) => {
  // With a time the connection is cut for that many milliseconds; without one the cut ends at
  // once.
  const cut = (ms?: number) => sandbox.control({ action: 'cut', account: account.username, ms })
  const field = app.getByRole('textbox', { name: /发消息给 Pemberlo/ })
  const say = async (text: string) => {
    await field.fill(text)
    await field.press('Enter')
    await expect(app.getByText(text, { exact: true })).toBeVisible()
  }
  await signIn(app, account, { remember: true })
  await openComputer(app, 'Studio Mac', 'notes-app')
  await session(app, '没有网络也能保存笔记').click()
  await say('谢谢')
  await button(app, '同意').click()
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()
  // Ten minutes outlast the test, so the connection comes back through the bare `cut()` and not by
  // chance.
  cut(600_000)
  await say('继续')
  await button(app, '返回').click()
  cut()
  // The conversation is already closed when the connection returns. One exchange brought this
  // session to 4 messages in the first test; `继续` and its answer make 6.
  await expect(session(app, '没有网络也能保存笔记')).toContainText('6 条消息')

  await button(app, '新建对话').click()
  await button(app, '在此目录开始对话').click()
  cut(600_000)
  await say('帮助')
  cut()
  // The page is loaded anew right after the cut ends, so the message has to survive that and still
  // open its session under `demo`.
  await reloadSignedIn(app)
  await openComputer(app, 'Studio Mac', 'demo')
  await expect(session(app, '帮助')).toBeVisible()
})
