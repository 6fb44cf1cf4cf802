/*
 * Carries one stroke from the drawing pad through the message field into a sent message, with a
 * reload at two points on the way. It signs in with remember, because reloadSignedIn waits for a
 * stored sign-in before it reloads.
 */
import { Conversation } from './Conversation.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

test('a drawing outlives reloads, before and after it is finished, and goes to the assistant', async ({
  app,
  account,
}) => {
  await signIn(app, account, { remember: true })
  const chat = await new Conversation(app).open()
  const button = (name: string) => app.getByRole('button', { name, exact: true })
  const openPad = async () => {
    await button('更多').last().click()
    await app.getByRole('menuitem', { name: '打开画布' }).click()
    await expect(app.getByRole('dialog', { name: '打开画布' })).toBeVisible()
  }
  await openPad()
  // The mouse takes page coordinates, so the place of the canvas is measured first. The stroke
  // runs from a quarter of its width and height to its centre.
  const { x, y, width, height } = (await app.getByRole('img', { name: '草稿画布' }).boundingBox())!
  await app.mouse.move(x + width / 4, y + height / 4)
  await app.mouse.down()
  await app.mouse.move(x + width / 2, y + height / 2, { steps: 5 })
  await app.mouse.up()

  await reloadSignedIn(app)
  await chat.open()
  await openPad()
  // Nothing is drawn after the reload, so what is confirmed here can come just from the stroke
  // that was kept.
  await button('确定').click()
  await expect(button('移除')).toBeVisible()

  await reloadSignedIn(app)
  await chat.open()
  await expect(button('移除')).toBeVisible()
  await chat.sayFirst('谢谢你')
  await expect(button('移除')).toBeHidden()
  await expect(chat.text('不客气。还有什么要一起看的吗？')).toBeVisible()
  await expect(chat.message('谢谢你').getByRole('img')).toBeVisible()
})
