/*
 * Follows the sheet in which a colleague is made, both from nothing and from an existing session.
 * The first test is about the draft: closing the sheet keeps it, cancelling or saving ends it, and
 * a save still under way must not touch the next one. The second starts from a session's menu and
 * expects to land in that session's conversation under the new name.
 */
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

test('a new colleague keeps what was typed until they are made, and once made is there for good', async ({
  app,
  account: { username, password },
  sandbox,
}) => {
  await signIn(app, { username, password }, { remember: true })
  const button = (name: string) => app.getByRole('button', { name })
  const sheet = app.getByRole('dialog', { name: '添加为 AI 同事' })
  const name = sheet.getByLabel(/^名字/)
  const save = sheet.getByRole('button', { name: '创建同事' })
  await app.getByRole('navigation').getByRole('button', { name: 'AI同事' }).click()
  await button('新建 AI 同事').click()
  // Saving the empty form must leave the sheet open and bring the complaint into view.
  await save.click()
  await expect(sheet.getByRole('alert')).toBeInViewport()
  await name.fill('阿磊')
  await sheet.getByLabel(/^岗位/).fill('前端工程师')
  await sheet.getByLabel(/^头像/).fill('🐯')
  // Closing is not cancelling: the name is still there when the sheet opens again.
  await sheet.getByRole('button', { name: '关闭' }).click()
  await button('新建 AI 同事').click()
  await expect(name).toHaveValue('阿磊')

  // The end of this save has nothing to do with the next sheet.
  await sandbox.control({ action: 'delay', account: username, ms: 6000 })
  // The answer is held back for six seconds, long enough to close the sheet and open a new one
  // while the save is under way. That sheet starts empty because the draft now belongs to the
  // save.
  await save.click()
  await sheet.getByRole('button', { name: '关闭' }).click()
  await button('新建 AI 同事').click()
  await expect(name).toHaveValue('')
  await name.fill('Mia')
  // The first colleague in the list means that their save has ended; only then does the check of
  // the second name say anything.
  await expect(app.getByText('阿磊')).toBeVisible()
  await sandbox.control({ action: 'delay', account: username, ms: 0 })
  await expect(name).toHaveValue('Mia')
  // Cancelling does throw the draft away, unlike closing.
  await sheet.getByRole('button', { name: '取消' }).click()
  await button('新建 AI 同事').click()
  await expect(name).toHaveValue('')
  await reloadSignedIn(app)
  await app.getByRole('navigation').getByRole('button', { name: 'AI同事' }).click()
  // Exactly one entry after the reload: the colleague was stored, and the slow save did not make
  // two.
  await expect(app.getByRole('button', { name: /阿磊/ })).toHaveCount(1)
})

test('a session that becomes a colleague leads to them', async ({ signedIn }) => {
  const button = (name: string | RegExp) => signedIn.getByRole('button', { name })
  await button(/^Studio Mac/).click()
  await button(/^notes-app · .* · 展开$/).click()
  // Holding for 600 ms makes this a long press, which opens the menu instead of the session.
  await button(/^没有网络也能保存笔记/).click({ delay: 600 })
  await signedIn.getByRole('menuitem', { name: '添加为 AI 同事' }).click()
  const sheet = signedIn.getByRole('dialog', { name: '添加为 AI 同事' })
  await sheet.getByLabel(/^名字/).fill('阿磊')
  await sheet.getByLabel(/^岗位/).fill('前端工程师')
  await sheet.getByRole('button', { name: '添加为 AI 同事' }).click()
  await expect(signedIn.getByRole('heading', { name: '阿磊' })).toBeVisible()
  // A message from before the change: the colleague takes over what the session already held.
  await expect(signedIn.getByRole('article').filter({ hasText: '现在先写进本机' })).toBeVisible()
  await button('返回').click()
  await expect(signedIn.getByRole('heading', { name: 'AI同事' })).toBeVisible()
})
