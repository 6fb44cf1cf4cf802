/*
 * Ends the app in the middle of work that takes several requests and checks that the next start
 * names what may not have arrived. The sandbox first gets a group and a filled drive, and the
 * sign-in is remembered so that reloading counts as a restart. In endAfterOne the first request
 * succeeds and the second hangs; the last case lets none through.
 */
import type { Page } from '@playwright/test'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/** Ends the app once the relay has answered the first of these requests; it hears no other. */
async function endAfterOne(page: Page, url: RegExp, begin: () => Promise<void>) {
  // Waiting begins before the action, so a quick answer is not missed.
  const answered = page.waitForResponse(url)
  let count = 0
  // A route that is neither continued nor answered hangs, so from the second request on the app
  // gets no reply.
  await page.route(url, (route) => (count++ === 0 ? route.continue() : undefined))
  await begin()
  await answered
  // The second request shows that the app has taken in the first answer and moved on. Reloading
  // earlier could leave both items open.
  await expect.poll(() => count).toBe(2)
  await reloadSignedIn(page)
  // Removed only after the reload, so the hanging request cannot slip through beforehand.
  await page.unroute(url)
}

test('the next start names what the end of the app has cut short: people for a group, files, and a file alone', async ({
  app: page,
  account,
  sandbox,
}) => {
  const group = { title: '露营', members: ['zhou'], text: '谁带帐篷？' }
  sandbox.control({ action: 'group', account: account.username, ...group })
  sandbox.control({ action: 'busyDrive', account: account.username })
  await signIn(page, account, { remember: true })
  const chats = new Messenger(page)
  const press = (name: string | RegExp) => page.getByRole('button', { name }).click()

  await chats.open(/露营/)
  await press('群设置')
  await press('添加成员')
  for (const name of ['林夏', 'Rachel Chen']) await page.getByRole('checkbox', { name }).click()
  await endAfterOne(page, /\/invite$/, () => press(/^完成/))
  // Two people were ticked, and the first invitation went through, so only the second is named.
  await expect(page.getByText('可能还不在群里：露营 (Rachel Chen)')).toBeVisible()

  await chats.tab('我的').click()
  await press(/^云盘/)
  await press('多选')
  for (const name of ['销售额.xlsx', '五月门店月报.docx']) await page.getByRole('checkbox', { name }).click()
  await press('分享到群')
  await endAfterOne(page, /\/share$/, () => press(/露营/))
  const missed = page.getByText(/群里可能还没有：五月门店月报.docx/)
  await expect(missed).toBeVisible()

  await chats.tab('我的').click()
  await press(/^云盘/)
  await press(/^五月门店月报.docx/)
  await press('分享到群文件')
  // A single file has no first success to wait for. The request is therefore held from the start,
  // and its departure is the moment to end the app.
  await page.route(/\/share$/, () => undefined)
  const asked = page.waitForRequest(/\/share$/)
  await press(/露营/)
  await asked
  await reloadSignedIn(page)
  await expect(missed).toBeVisible()
})
