import { Conversation } from './Conversation.ts'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

const thinksMs = 20_000

test('what an assistant thinks about for long is said once and stays in sight, whatever becomes of line and app', async ({
  app,
  account,
  sandbox,
}) => {
  test.slow()
  const { username } = account
  await signIn(app, account, { remember: true })
  const chat = await new Conversation(app).open()
  await chat.sayFirst('继续')
  await expect(chat.text('好，接着刚才的做。上一步已经存好了，没有丢东西。')).toBeVisible()
  await expect(chat.stop).toBeHidden()

  const words = chat.text('请订两张票，谢谢')
  const isAtWork = async () => {
    await expect(chat.stop).toBeVisible()
    await expect(words).toHaveCount(1)
    await expect(words).toBeInViewport()
  }
  sandbox.world.clock.speed = 1
  sandbox.control({ action: 'plain', account: username, thinksMs, storesLate: true, renames: true })
  await chat.say('请订两张票，谢谢')
  await app.waitForTimeout(1000)
  sandbox.control({ action: 'cut', account: username, ms: 3000 })
  await isAtWork()
  // The app asks by itself what has become of the words.
  await app.waitForTimeout(7000)
  await isAtWork()
  await reloadSignedIn(app)
  await chat.open()
  await isAtWork()

  const answer = chat.text('不客气。还有什么要一起看的吗？')
  await expect(answer).toBeVisible({ timeout: 2 * thinksMs })
  await expect(chat.stop).toBeHidden()
  await expect(words).toHaveCount(1)
  await expect(answer).toHaveCount(1)
})
