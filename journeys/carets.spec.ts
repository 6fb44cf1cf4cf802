/*
 * Types a message in pieces, with the emoji panel and the voice input in between, and checks that
 * the caret returns to the end each time.
 */
import { expect, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('whoever picks an emoji or has talked goes on behind the last word', async ({
  account,
  app: page,
  sandbox,
}) => {
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '在吗' })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click()
  await page.goto(`${sandbox.url}/?shell=ios`)
  await press('同意')
  await signIn(page, account)
  const chats = new Messenger(page)
  await chats.open(/在吗/)
  await chats.field.click()
  await page.keyboard.type('今天见')
  await press('表情')
  await press('😀')
  await press('切换到键盘')
  await page.keyboard.type('好吗')
  await press('切换到语音')
  await press('切换到键盘')
  await page.keyboard.type('？')
  // The field is clicked only once, at the start. A caret that fell back to the beginning would
  // give 好吗今天见😀, and one that took the emoji for a single unit would land inside it, as it has two
  // in UTF-16.
  await expect(chats.field).toHaveValue('今天见😀好吗？')
})
