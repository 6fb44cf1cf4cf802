/*
 * Covers the list of colleagues: grouping, opening from what was stored, computers that are off,
 * the long press, and a very long list. Tests reach the list by its tab and pick a row by the
 * start of its name. Changes behind the page come from the sandbox, partly through control calls
 * and partly by writing to its state before the sign-in. Where the app learns of a change only
 * after a while, the step is retried as a whole.
 */
import type { Page } from '@playwright/test'
import { colleaguesOf } from '../sandbox/services/colleagues/state.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

/**
 * Exactness counts for strings only; Playwright ignores it for a pattern. Thus "关闭" must be the
 * whole name, while a pattern may match a part.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const tab = (page: Page, name: string) =>
  page.getByRole('navigation', { name: '主导航' }).getByRole('button', { name })
/**
 * One run of characters without spaces, and a space, may stand before the name. The name goes into
 * the pattern as it is, so it must not contain characters with a special meaning there. The first
 * match is taken.
 */
const colleague = (page: Page, name: string) => button(page, new RegExp(`^\\S* ?${name}`)).first()

test('colleagues stand in their groups with what they said last, at the next start too', async ({
  app,
  account,
}) => {
  await signIn(app, account, { remember: true })
  await tab(app, 'AI同事').click()
  await expect(colleague(app, '小满')).toContainText('改好了：去掉了「已完成」这类字眼')
  const menu = button(app, '同事操作').first()
  // The menu buttons all have the same name; the description is what tells whose menu this is.
  await expect(menu).toHaveAccessibleDescription('小满')
  await menu.click()
  await button(app, '设置分组').click()
  const sheet = app.getByRole('dialog', { name: '分组设置' })
  await sheet.getByRole('textbox').fill('写作')
  // Enter creates the group and also puts the colleague in it, as the next line shows.
  await sheet.getByRole('textbox').press('Enter')
  await expect(sheet).toContainText('当前分组：写作')
  await sheet.getByRole('button', { name: '管理分组：写作' }).click()
  await app.getByRole('menuitem', { name: '重命名分组' }).click()
  await sheet.getByRole('textbox', { name: '分组名', exact: true }).fill('没写完')
  // Escape must end only the renaming: the old name stays, and the sheet is still open for the
  // save.
  await app.keyboard.press('Escape')
  await expect(sheet.getByRole('button', { name: '写作', exact: true })).toBeVisible()
  await sheet.getByRole('button', { name: '保存' }).click()
  // Of the two colleagues one has moved, so each group counts one.
  await expect(button(app, '写作 1')).toBeVisible()
  await expect(button(app, '未分组 1')).toBeVisible()

  // The route outlives the reload, so the list at the next start can come only from what the app
  // had stored.
  await app.route('**/app/colleagues', (request) => request.abort())
  await reloadSignedIn(app)
  await tab(app, 'AI同事').click()
  await expect(button(app, '写作 1')).toBeVisible()
  await expect(app.getByText('暂时读不到最新状态，下面是上一次拉到的')).toBeVisible()
  await colleague(app, '小满').click()
  await expect(app.getByText('语气可以再轻松一点')).toBeVisible()
})

test('a colleague whose computer is off says so, is never called deleted, and opens once it is back', async ({
  signedIn,
  account,
  sandbox,
}) => {
  const computer = { action: 'online', account: account.username, device: 'pc-studio' }
  await tab(signedIn, 'AI同事').click()
  await expect(colleague(signedIn, 'Leo')).toBeVisible()
  sandbox.control({ ...computer, online: false })
  // Until the app knows that the computer is off, a click may not bring the notice. Half a second
  // is enough to see that, and then the click is tried again.
  await expect(async () => {
    await colleague(signedIn, 'Leo').click()
    await expect(signedIn.getByText('Studio Mac 现在没开机，等它上线再打开这条对话。')).toBeVisible({
      timeout: 500,
    })
  }).toPass()
  await button(signedIn, '同事操作').first().click()
  await expect(button(signedIn, '删除同事')).toBeDisabled()
  // Being out of reach must not be shown as being deleted.
  await expect(signedIn.getByText(/已删除/)).toHaveCount(0)
  await button(signedIn, '关闭').click()

  sandbox.control({ ...computer, online: true })
  // The row is clicked only after the app has noticed the return; an earlier click could bring the
  // notice again.
  await expect(signedIn.getByText(/现在没开机/)).toHaveCount(0)
  await colleague(signedIn, 'Leo').click()
  const reply = signedIn.getByRole('article', { name: 'Leo' }).filter({ hasText: '走完了：' })
  await expect(reply).toBeVisible()
})

test('a long press opens what can be done with a colleague, and lifting the finger does none of it', async ({
  signedIn,
  account,
  sandbox,
}) => {
  await tab(signedIn, 'AI同事').click()
  // The corner of the row is measured once, and the finger comes down 80 to the right and 30 below
  // it, well inside the row.
  const { x, y } = (await colleague(signedIn, 'Leo').boundingBox())!
  // Raw touch events from the browser's debugging protocol allow the finger to stay down while the
  // sheet opens. This works in Chromium only.
  const touch = await signedIn.context().newCDPSession(signedIn)
  await touch.send('Input.dispatchTouchEvent', {
    type: 'touchStart',
    touchPoints: [{ x: x + 80, y: y + 30 }],
  })
  const sheet = signedIn.getByRole('dialog', { name: 'Leo' })
  await expect(sheet).toBeVisible()
  // The sheet may have opened right under the finger. Lifting it must neither press a button there
  // nor close the sheet, which the next step still needs.
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await sheet.getByRole('button', { name: '取消同事身份' }).click()
  // The confirmation has a button of the same name, so the search is limited to the alert dialog.
  await signedIn.getByRole('alertdialog').getByRole('button', { name: '取消同事身份' }).click()
  await expect(colleague(signedIn, 'Leo')).toHaveCount(0)
  await expect(colleague(signedIn, '小满')).toBeVisible()

  await tab(signedIn, '我的').click()
  await button(signedIn, '个人账号').click()
  await button(signedIn, /退出登录/).click()
  // Another account on the same device has a colleague of that name as well; the removal by the
  // first account must not hide them.
  const next = sandbox.control({ action: 'account' }) as typeof account
  await signIn(signedIn, next)
  await tab(signedIn, 'AI同事').click()
  await expect(colleague(signedIn, 'Leo')).toBeVisible()
})

test('of a thousand colleagues those in sight are drawn, and the last one can be reached', async ({
  app,
  account,
  sandbox,
}) => {
  // Accounts are keyed by the user name in lower case.
  const { computers } = sandbox.world.accounts.get(account.username.toLowerCase())!
  const all = colleaguesOf(computers[0]!)
  const [first] = all
  // The copies share everything but id, name and session, which must differ for each to count as a
  // colleague. They are added before the sign-in, so the first list already holds them: 2 + 1000 =
  // 1002.
  for (let n = 1; n <= 1000; n++)
    all.push({ ...first!, id: `many-${n}`, name: `同事 ${n}`, sessionId: `many-${n}` })
  await signIn(app, account)
  await tab(app, 'AI同事').click()
  await expect(button(app, /^未分组 1002$/)).toBeVisible()
  // Each drawn row brings one such button, so their number tells how many rows exist in the page.
  // Fewer than 60 of 1002 means that only the neighbourhood of the view is drawn.
  const drawn = button(app, '同事操作')
  expect(await drawn.count()).toBeLessThan(60)
  // The wheel acts on what lies under the pointer, so the pointer has to be over the list first.
  await colleague(app, '小满').hover()
  await app.mouse.wheel(0, 100_000)
  await expect(colleague(app, '同事 1000')).toBeInViewport()
  expect(await drawn.count()).toBeLessThan(60)
})
