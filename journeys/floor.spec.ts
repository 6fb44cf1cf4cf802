/*
 * Drives the chat list with raw touches to find out how far it must be pulled to open the panel of
 * small apps. A short pull has to spring back, a longer one opens the panel, and a push upwards
 * closes it again. A tap at the end shows that the list still works.
 */
import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('a list pulled far enough brings the small apps; let go earlier it opens nothing', async ({
  signedIn: page,
  account,
  sandbox,
}) => {
  sandbox.control({ action: 'message', account: account.username, from: 'lin', text: '下拉试试' })
  // Playwright offers this session in Chromium alone, so the test can’t run in another engine.
  const devTools = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: { x: number; y: number }[]) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints })
  const drag = async (from: number, to: number) => {
    await touch('touchStart', [{ x: 195, y: from }])
    // The way is cut into ten equal moves, 20 pixels each for a pull of 200, so the app sees a
    // movement and not a jump.
    for (let step = 1; step <= 10; step++)
      await touch('touchMove', [{ x: 195, y: from + ((to - from) * step) / 10 }])
    await touch('touchEnd', [])
  }
  const messenger = new Messenger(page)
  await messenger.tab('聊天').click()
  const chat = page.getByRole('button', { name: /^林夏/ })
  const { y, height } = (await chat.boundingBox())!
  const row = y + height / 2
  const centre = page.getByRole('dialog', { name: '小程序' })

  await drag(row, row + 200)
  // Waits until the list is back at its old height; otherwise the next pull would start from a
  // shifted row.
  await expect.poll(async () => (await chat.boundingBox())?.y).toBe(y)
  await expect(centre).toHaveCount(0)
  // 60 pixels more than before are enough, so the threshold lies between 200 and 260.
  await drag(row, row + 260)
  await expect(centre).toBeFocused()
  await drag(820, 500)
  await expect(centre).toHaveCount(0)
  await chat.tap()
  await expect(messenger.field).toBeVisible()
})
