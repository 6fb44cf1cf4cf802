/*
 * Plays people who tap twice, change their mind or turn the tablet, and checks that nothing is
 * done twice or comes back unasked. Each test opens a conversation, and its first message decides
 * how the assistant behaves: 谢谢 gets a plain answer, 权限 a request for permission, 慢 a reply that
 * lasts until it is stopped, 多选 a question. Changing those words changes the scene.
 */
import type { Locator, Page } from '@playwright/test'
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'

/**
 * The answer to 谢谢, by which two tests tell that this very message got through.
 */
const thanks = '不客气。还有什么要一起看的吗？'

async function doubleTap(page: Page, button: Locator) {
  // Until it has come to rest.
  await button.click({ trial: true })
  // The box is null for a button that isn't visible, which the trial click has ruled out. A box at
  // x 100 with a width of 40 is tapped at x 120.
  const { x, y, width, height } = (await button.boundingBox())!
  // Two letters, two taps. They go to a point and not to the button, so the second hits whatever
  // the first has put there.
  for (const _ of 'ab') await page.touchscreen.tap(x + width / 2, y + height / 2)
}

test('a double tap opens the editor of a message and sends nothing', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('谢谢')
  await expect(chat.text(thanks)).toBeVisible()
  // The reply has to be over first, since the missing stop button is later the sign that nothing
  // was sent.
  await expect(chat.stop).toBeHidden()
  await doubleTap(signedIn, chat.message('谢谢').getByRole('button', { name: '编辑并重发' }))
  await expect(signedIn.getByRole('textbox', { name: '编辑并重发' })).toBeFocused()
  await expect(chat.stop).toBeHidden()
  await expect(chat.text(thanks)).toBeVisible()
})

test('a double tap allows one thing, once', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('权限')
  const allow = signedIn.getByRole('region', { name: '删除文件夹' }).getByRole('button', { name: '允许一次' })
  await doubleTap(signedIn, allow)
  await expect(chat.text(/删掉了，腾出/)).toBeVisible()
})

test('what a stop holds back is rewritten or taken back', async ({ signedIn, sandbox }) => {
  sandbox.world.clock.speed = 1
  const chat = await new Conversation(signedIn).open()
  // With two messages waiting, the first button belongs to the earlier one, so 取消 takes that back
  // and 编辑 then finds the other.
  const act = (name: string) => signedIn.getByRole('button', { name, exact: true }).first().click()
  await chat.sayFirst('慢')
  await expect(chat.stop).toBeVisible()
  await chat.say('前面那条不要做')
  await chat.say('还有')
  // Both have arrived while 慢 is still being answered, so the stop has two messages to hold back.
  await expect(chat.text('已送达')).toHaveCount(2)
  await chat.stop.click()
  await act('取消')
  await expect(chat.text('前面那条不要做')).toBeHidden()
  await act('编辑')
  await signedIn.getByRole('textbox', { name: '编辑', exact: true }).fill('谢谢')
  await act('保存')
  await act('现在发送')
  await expect(chat.text(thanks)).toBeVisible()
  await expect(chat.text('前面那条不要做')).toHaveCount(0)
})

test('a new conversation is asked about while the assistant waits for an answer', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  const startAnew = async (answer: string) => {
    await signedIn.getByRole('button', { name: '更多' }).first().click()
    await signedIn.getByRole('menuitem', { name: '新对话' }).click()
    await signedIn.getByRole('alertdialog').getByRole('button', { name: answer }).click()
  }
  await chat.sayFirst('多选')
  const question = signedIn.getByRole('region', { name: '周报里要写哪几件事？' })
  await expect(question).toBeVisible()
  // Declining comes first, to show that the question stays open; agreeing then removes it together
  // with all the articles.
  await startAnew('取消')
  await expect(question).toBeVisible()
  await startAnew('新对话')
  await expect(question).toBeHidden()
  await expect(signedIn.getByRole('article')).toHaveCount(0)
})

test('a sheet that a turned tablet has no place for doesn’t come back', async ({ signedIn }) => {
  await new Conversation(signedIn).open()
  await signedIn.getByRole('button', { name: /切换助理/ }).click()
  const sheet = signedIn.getByRole('dialog', { name: '切换助理' })
  await expect(sheet).toBeVisible()
  await signedIn.setViewportSize({ width: 1024, height: 768 })
  await expect(sheet).toBeHidden()
  await signedIn.setViewportSize({ width: 390, height: 844 })
  // The narrow layout has to be back before the sheet is looked for, or its absence would prove
  // nothing.
  await expect(signedIn.getByRole('button', { name: /切换助理/ })).toBeVisible()
  await expect(sheet).toBeHidden()
})
