/*
 * Plays replies of the assistant aloud, by hand and by themselves, and tells from the stop button
 * whether one is being read.
 */
import { Conversation } from './Conversation.ts'
import { agreeToAi, expect, test } from './fixture.ts'

test('a reply is read aloud until another one is wanted', async ({ signedIn: page }) => {
  const chat = await new Conversation(page).open()
  const read = (text: string) => chat.message(text).getByRole('button', { name: '朗读', exact: true }).click()
  const playing = page.getByRole('button', { name: '停止朗读' })
  // Both take long to read.
  await read('周六多云')
  // Consent is given after the first press, and the reading then goes on without a second one.
  await agreeToAi(page)
  await expect(page.getByTitle('停止朗读')).toBeVisible()
  await read('我是沙盒里的模拟助理')
  await expect(chat.message('我是沙盒里的模拟助理').getByTitle('停止朗读')).toBeVisible()
  // One stop button in total shows that the first reply fell silent when the second began.
  await expect(playing).toHaveCount(1)
  await playing.click()
  await expect(playing).toHaveCount(0)
})

test('new replies are read aloud by themselves where the user wants that', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  const toggle = signedIn.getByRole('button', { name: '自动播报' })
  await toggle.click()
  await chat.sayFirst('排版')
  await expect(signedIn.getByTitle('停止朗读')).toBeVisible()
  // Switching off also ends the reading that is under way.
  await toggle.click()
  await expect(signedIn.getByTitle('停止朗读')).toHaveCount(0)
})
