/*
 * Follows a delegated task through its card, the pill and the sheet. The states are awaited in the
 * order in which they pass, so a check of 进行中 can’t move behind one of 已完成. Opening and closing
 * the sheet is what makes the pill go.
 */
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'

test('a task is followed to its end, and forgotten once that was seen', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('派活')
  const card = signedIn.getByRole('button', { name: /^小满.*周报/ })
  const pill = signedIn.getByTitle('查看委派进度')
  await expect(pill).toHaveText('1 件委派在办')
  await expect(card).toContainText('进行中')
  await expect(card).toContainText('已完成')
  await expect(pill).toHaveText('1 件委派刚结束')
  await pill.click()
  const sheet = signedIn.getByRole('dialog', { name: '委派' })
  await expect(sheet).toContainText('刚结束')
  await sheet.getByRole('button', { name: '关闭' }).click()
  await expect(pill).toBeHidden()
})
