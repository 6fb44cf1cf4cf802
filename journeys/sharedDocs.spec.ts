/*
 * Checks that shared documents lose no writing, whether two people type in one paragraph or the
 * relay can't be reached. `openDocs` walks from the main navigation to the document list, and
 * `write` types letter by letter so that edits from two pages really interleave. The first test
 * brings in a second account through the sandbox; the second blocks the requests that carry the
 * edits and reloads the page.
 */
import type { Page } from '@playwright/test'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

const openDocs = async (page: Page) => {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: /^组织 / }).click()
  await page.getByRole('button', { name: '云文档', exact: true }).click()
}
const paragraphs = (page: Page) => page.getByRole('textbox', { name: '段落' })
const untitled = (page: Page) => page.getByRole('button', { name: /^云文档/ })
/**
 * Several return buttons can be in the page at once; the last one is taken.
 */
const back = (page: Page) => page.getByRole('button', { name: '返回' }).last().click()
/** Puts the caret there and types as quickly as people do. */
async function write(page: Page, place: number, key: 'End' | 'Home', text: string) {
  await paragraphs(page).nth(place).click()
  await page.keyboard.press(key)
  for (const letter of text) {
    await page.keyboard.type(letter)
    // The pause spreads the edits over time. Fourteen letters take about 1.7 seconds and seven
    // about 0.8, so two calls started together overlap.
    await page.waitForTimeout(120)
  }
}

test('two people write one paragraph at once, and not a letter is lost', async ({
  account,
  onAnotherPhone,
  sandbox,
  signedIn: page,
}) => {
  await openDocs(page)
  await page.getByRole('button', { name: '新建文档' }).click()
  await paragraphs(page).first().click()
  await page.keyboard.type('晚上碰头')
  await page.keyboard.press('Enter')
  await page.keyboard.type('带上清单')
  await back(page)
  await untitled(page).click()
  await expect(paragraphs(page)).toHaveText(['晚上碰头', '带上清单'])

  const friend = sandbox.control({ action: 'account' }) as { username: string; password: string }
  // With an empty text this just puts the caret at the end of the first paragraph, so the friend's
  // words arrive where the user is.
  await write(page, 0, 'End', '')
  const order = { action: 'write-in-doc', account: account.username, from: friend.username, text: '，八点' }
  // The order is repeated until the sandbox gives a truthy answer. The exact text expected next
  // would show words written twice.
  await expect.poll(() => Boolean(sandbox.control(order))).toBe(true)
  await expect(paragraphs(page).first()).toHaveText('晚上碰头，八点')

  const other = await onAnotherPhone(friend)
  await openDocs(other)
  await untitled(other).click()
  // One writes at the end and the other at the start, so each insertion shifts or extends what the
  // other page is editing.
  await Promise.all([
    write(page, 0, 'End', '在门口见，别迟到。我带钥匙。'),
    write(other, 0, 'Home', '大家注意：周五'),
  ])
  const whole = '大家注意：周五晚上碰头，八点在门口见，别迟到。我带钥匙。'
  await expect(paragraphs(page).first()).toHaveText(whole)
  // Both pages must arrive at the same text, not merely each keep its own letters.
  await expect(paragraphs(other).first()).toHaveText(whole)
  await expect(page.getByText(friend.username, { exact: true })).toBeVisible()
})

test('what the relay could not get outlives a new start, and goes out before anybody opens it', async ({
  account,
  app: page,
}) => {
  await signIn(page, account, { remember: true })
  await openDocs(page)
  await page.getByRole('button', { name: '新建文档' }).click()
  // Blocks just the requests that carry edits; the document itself has been created by then.
  await page.route('**/app/docs/*/ops', (route) => route.abort())
  await write(page, 0, 'End', '早上和晚上')
  await expect(page.getByRole('alert')).toContainText('网络错误')
  await page.unroute('**/app/docs/*/ops')
  await reloadSignedIn(page)
  await expect(page.getByRole('navigation')).toBeVisible()
  // Runs inside the page, where `localStorage` is the browser's. It can use nothing from the
  // test's scope, so the key is written out here.
  const isWaiting = () => Object.keys(localStorage).some((key) => key.startsWith('tovra.cloud.unsent'))
  // The waiting edits must be gone before the documents are opened, which shows that the start
  // itself sends them.
  await expect.poll(() => page.evaluate(isWaiting)).toBe(false)
  await openDocs(page)
  await untitled(page).click()
  await expect(paragraphs(page)).toHaveText(['早上和晚上'])
  await expect(page.getByRole('alert')).toBeHidden()
})
