/*
 * Watches and steers the assistant's browser from a dialog in the app. The tests compare two
 * sides: the dialog, which shows the picture and takes taps and keys, and the sandbox, which tells
 * through browserOf what the viewed page really holds. Control goes to the user with a tap into
 * the page and back to the assistant when the dialog is left. What is typed or given back takes a
 * moment to arrive at the computer, so it is polled.
 */
import type { Page } from '@playwright/test'
import type { Sandbox } from '../sandbox/server.ts'
import { Conversation } from './Conversation.ts'
import { endInWebKit, expect, test } from './fixture.ts'

interface ViewedPage {
  url: string
  values: Record<string, string>
  phase: string
  isLive: boolean
}

/** The browser of the assistant's conversation, as it is on the computer. */
function browserOf(sandbox: Sandbox, { username }: { username: string }) {
  const computer = { account: username, device: 'pc-studio' }
  return {
    // A function rather than a value, so that a poll asks the sandbox anew at each try. With no
    // viewed page the result is undefined, hence the optional chaining where it is used.
    page: () => (sandbox.control({ action: 'viewedPages', ...computer }) as ViewedPage[])[0],
    order: (fields: object) => sandbox.control({ action: 'viewedBrowser', ...computer, ...fields }),
  }
}

async function openBrowser(page: Page) {
  await endInWebKit(page, 'direct connections')
  await new Conversation(page).open()
  await page.getByRole('button', { name: '更多', exact: true }).first().click()
  await page.getByRole('menuitem', { name: '浏览器' }).click()
  return page.getByRole('dialog', { name: 'AI浏览器' })
}

/** It has the page's size once it shows a picture. */
const live = 'canvas[width="600"]'
const sentence = 'The quick brown fox jumps over the lazy dog'

test('the assistant’s browser is watched live, taken over, typed into and given back', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  const browser = browserOf(sandbox, account)
  const dialog = await openBrowser(page)
  await expect(dialog.getByText('AI 正在使用这个浏览器 · 点页面即可接手')).toBeVisible()
  await expect(dialog.locator(live)).toBeVisible()
  // Watching alone takes nothing over: the picture is live while the phase is still the
  // assistant's.
  expect(browser.page()).toMatchObject({ isLive: true, phase: 'ai' })

  await dialog.getByRole('textbox', { name: '网页输入' }).first().tap()
  await expect(dialog.getByText('你正在操作 · AI 已暂停')).toBeVisible()
  // The keys go out one after another, and the whole sentence is compared, so a lost or swapped
  // letter shows.
  await page.keyboard.type(sentence, { delay: 20 })
  await expect.poll(() => browser.page()?.values.name).toBe(sentence)
  // Tab has to work in the viewed page as well. Otherwise the next word would end up behind the
  // sentence instead of in the password field.
  await page.keyboard.press('Tab')
  await page.keyboard.type('secret')
  await expect.poll(() => browser.page()?.values).toMatchObject({ name: sentence, password: 'secret' })

  await dialog.getByRole('button', { name: '操作完成交回AI' }).click()
  await expect(dialog).toBeHidden()
  await expect.poll(browser.page).toMatchObject({ isLive: false, phase: 'ai' })
})

test('where the live picture breaks off, one goes on with single ones, and to another page', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  const browser = browserOf(sandbox, account)
  const dialog = await openBrowser(page)
  await expect(dialog.locator(live)).toBeVisible()
  await dialog.getByRole('textbox', { name: '网页输入' }).first().tap()
  await page.keyboard.type('before ')
  // The video ends in the middle of one text. Its first half is typed over the live picture and
  // the second while the dialog changes to single ones; the value below must have both without a
  // gap.
  browser.order({ event: 'end video' })
  await page.keyboard.type('and after', { delay: 50 })
  await expect(dialog.getByAltText('浏览器实时画面')).toBeVisible()
  await expect.poll(() => browser.page()?.values.name).toBe('before and after')

  const address = dialog.getByRole('textbox', { name: '网页地址' })
  // A text with a space is no address, so a hint appears instead of another page.
  await address.fill('no address')
  await address.press('Enter')
  await expect(dialog.getByText('请输入网址，例如')).toBeVisible()
  await address.fill('localhost:5173/orders')
  await address.press('Enter')
  await expect(dialog.getByRole('tab', { selected: true })).toHaveText('orders - localhost:5173')
  await expect(address).toHaveValue('')

  // Going back in the history closes the dialog and returns control, as the button does in the
  // test above.
  await page.goBack()
  await expect(dialog).toBeHidden()
  await expect.poll(() => browser.page()?.phase).toBe('ai')
})
