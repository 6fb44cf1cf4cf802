import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'

test('a reply is read aloud until another one is wanted', async ({ signedIn: page }) => {
  await page.getByRole('navigation').getByRole('button', { name: '助理' }).click()
  const idle = page.getByRole('button', { name: '朗读', exact: true })
  const playing = page.getByRole('button', { name: '停止朗读' })
  await idle.last().click()
  await expect(page.getByTitle('停止朗读')).toBeVisible()
  await idle.last().click()
  await expect(page.getByTitle('停止朗读')).toBeVisible()
  await expect(playing).toHaveCount(1)
  await playing.click()
  await expect(playing).toHaveCount(0)
})

test('new replies are read aloud by themselves where the user wants that', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  const toggle = signedIn.getByRole('button', { name: '自动播报' })
  await toggle.click()
  await chat.sayFirst('谢谢')
  await expect(signedIn.getByTitle('停止朗读')).toBeVisible()
  await toggle.click()
  await expect(signedIn.getByTitle('停止朗读')).toHaveCount(0)
})
