/*
 * Has the assistant list several documents and opens them one after another in the same preview
 * dialog. For each kind it checks something that shows up after the content was really rendered,
 * such as a canvas, a table row or a heading. The dialog has to be closed before the next document
 * can be tapped.
 */
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'

test('documents of the computer are read on the phone', async ({ signedIn: page }) => {
  const chat = await new Conversation(page).open()
  await chat.sayFirst('文档')
  const preview = page.getByRole('dialog')
  // The latest button of that name is taken, as a name may occur more than once in the chat.
  const open = (name: string) => page.getByRole('button', { name, exact: true }).last().click()
  const close = () => preview.getByRole('button', { name: '返回' }).first().click()

  await open('六月复盘.pdf')
  await expect(preview.getByRole('list', { name: '3 页' })).toBeVisible()
  await expect(preview.locator('canvas').first()).toBeVisible()
  await close()

  await open('客流明细.xlsx')
  await expect(preview.getByRole('row', { name: '2 6 月 20 日 城西店 688 13910' })).toBeVisible()
  await preview.getByRole('tab', { name: '排班' }).click()
  await expect(preview.getByRole('row', { name: '2 城西店 5' })).toBeVisible()
  await close()

  await open('试喝记录.docx')
  await expect(preview.getByText('云岭：果酸明亮，余味短。')).toBeVisible()
  await expect(preview.getByText('上周烘的豆子。')).toBeVisible()
  await close()

  await open('看板.html')
  // The page sits two frames deep, so both have to be entered before its text can be found.
  const board = preview.frameLocator('iframe').frameLocator('iframe')
  await expect(board.getByText('1079')).toBeVisible()
  await close()

  await open('周报.md')
  await expect(preview.getByRole('heading', { name: '周报', exact: true })).toBeVisible()
  const download = page.waitForEvent('download')
  await preview.getByRole('button', { name: '保存' }).click()
  expect((await download).suggestedFilename()).toBe('周报.md')
  // Saving closes the preview by itself, which is why close() isn’t called here.
  await expect(preview).toBeHidden()
})
