/*
 * Runs small apps in a browser from the search that finds them to the moment they close: a game
 * for two, an app whose tricks must fail, and one that needs a network. Each test gets to its app
 * through the 我的 tab and then works inside two nested frames, looked up by the app's title.
 * Commands to the sandbox change the world behind the pages, while the assertions read what the
 * pages show.
 */
import type { FrameLocator, Page } from '@playwright/test'
import { expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/**
 * One string serves as search result, dialog name and frame title, so the lookups for the game all
 * depend on it.
 */
const game = '四子棋'

/** The page of a running app, in the frame that keeps it from everything else. */
const inside = (page: Page, app: string) => page.frameLocator(`iframe[title="${app}"]`).frameLocator('iframe')
const board = (page: Page) => inside(page, game)

/** Not every browser's driver finds a place within a frame. */
const press = (app: FrameLocator, name: string) =>
  app
    .getByRole('button', { name })
    .last()
    .evaluate((button: HTMLButtonElement) => button.click())

async function allow(page: Page, app = game) {
  await page.getByRole('dialog', { name: app }).getByRole('button', { name: '允许并打开' }).click()
}

test('a small app is found, sent to a friend and played together; the way back leads to the chat', async ({
  signedIn: page,
  account,
  onAnotherPhone,
  sandbox,
}) => {
  test.slow()
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '来一局？' })
  const mine = new Messenger(page)
  await mine.tab('我的').click()
  await page.getByRole('button', { name: /^小程序/ }).click()
  const centre = page.getByRole('dialog', { name: '小程序' })
  await centre.getByRole('searchbox').fill('四子')
  await centre.getByRole('searchbox').press('Enter')
  await centre.getByRole('button', { name: game }).first().click()
  await allow(page)
  await press(board(page), '新房间')
  const invitation = board(page).getByRole('textbox', { name: '邀请链接' })
  await expect(invitation).toHaveValue(/pemberlo:/)
  // The link is read while the app is still open, because its text box lives in the app's frame
  // and goes away with it.
  const card = await invitation.inputValue()
  await page.getByRole('dialog', { name: game }).getByRole('button', { name: '关闭' }).click()
  await expect(centre.getByRole('searchbox')).toHaveValue('四子')
  await centre.getByRole('button', { name: '关闭' }).click()

  await mine.open(/^林夏/)
  await mine.say(card)
  await page.getByRole('button', { name: '打开小程序' }).click()
  // The same account has already allowed this game once above; opening it from the card in the
  // chat asks again.
  await allow(page)
  const lin = await onAnotherPhone({ username: 'lin', password: 'sandbox-lin' })
  const his = new Messenger(lin)
  await his.open(new RegExp(account.username, 'i'))
  await lin.getByRole('button', { name: '打开小程序' }).click()
  await allow(lin)
  // press clicks by script and so skips Playwright's check that a button is enabled. Waiting for
  // the turn first keeps the move from being lost.
  await board(page).getByText('轮到你了').waitFor()
  await press(board(page), '第4列')
  await expect(board(lin).getByText('轮到你了')).toBeVisible()

  sandbox.control({
    action: 'miniApp',
    account: account.username,
    app: 'four-in-a-row',
    becomes: 'withdrawn',
  })
  await expect(page.getByRole('dialog', { name: game })).toContainText('小程序已下架')
  await page.getByRole('dialog', { name: game }).getByRole('button', { name: '关闭' }).first().click()
  await expect(mine.field).toBeVisible()
  await lin.evaluate(() => history.back())
  await expect(board(lin).getByText('轮到你了')).toBeHidden()
  await his.say('下次继续')
  await expect(mine.message('下次继续')).toBeVisible()
})

test('an app that tries everything gets nothing, and is gone as soon as it leads elsewhere', async ({
  signedIn: page,
}) => {
  const rascal = '调皮鬼'
  await new Messenger(page).tab('我的').click()
  await page.getByRole('button', { name: /^小程序/ }).click()
  await page.getByRole('searchbox', { name: '搜索小程序' }).fill(rascal)
  await page.getByRole('button', { name: rascal }).first().click()
  const app = inside(page, rascal)
  await press(app, '不声不响的都试一遍')
  await expect(app.getByText('什么都没有得逞')).toBeVisible()

  const screen = page.getByRole('dialog', { name: rascal })
  await press(app, '问一百次登录')
  // One refusal settles one question: the button has to show again for the next, and the app must
  // still close while that is being asked.
  await page.getByRole('button', { name: '不允许' }).click()
  await expect(page.getByRole('button', { name: '不允许' })).toBeVisible()
  await screen.getByRole('button', { name: '关闭' }).click()
  await expect(screen).toBeHidden()

  await page.getByRole('button', { name: rascal }).first().click()
  await press(app, '去别处')
  await expect(screen).toContainText('小程序暂时无法打开')
  // Counted over the whole page: the frame has to be removed, since a hidden one would still be
  // counted.
  await expect(page.locator('iframe')).toHaveCount(0)
})

test('an app asks its author’s server over a phone’s network; in a browser it hears why not, and runs on', async ({
  app: page,
  account,
  sandbox,
}) => {
  test.slow()
  const weather = '城市天气'
  const open = async () => {
    await signIn(page, account)
    await new Messenger(page).tab('我的').click()
    await page.getByRole('button', { name: /^小程序/ }).click()
    await page.getByRole('searchbox', { name: '搜索小程序' }).fill(weather)
    await page.getByRole('button', { name: weather }).first().click()
    await allow(page, weather)
    return inside(page, weather)
  }
  const inBrowser = await open()
  await expect(inBrowser.getByText(/^network_unsupported/)).toBeVisible()
  await press(inBrowser, '布里斯托')
  await expect(inBrowser.getByRole('button', { name: '布里斯托', pressed: true })).toBeVisible()

  // Loading the page anew means agreeing and signing in again, which is why open includes the
  // sign-in. No city is pressed this time, yet the app must show 布里斯托, the one pressed before.
  // Reporting rain then takes the count from 0 to 1.
  await page.goto(`${sandbox.url}/?shell=android`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  const onPhone = await open()
  await expect(onPhone.getByText('布里斯托 · 大风 · 0 人报告下雨')).toBeVisible()
  await press(onPhone, '我这里在下雨')
  await expect(onPhone.getByText('布里斯托 · 大风 · 1 人报告下雨')).toBeVisible()
})
