/*
 * Two journeys through the assistant that opens from the orb on a chat's workbench. The first
 * sends it a task while the answer is held back, breaks the network, drags the orb and reloads,
 * checking after each step what is still there. The second has the app end while a photo is being
 * taken, once for a comment and once for the assistant. Both make the sandbox's workbench busy
 * before anybody signs in, and both reach the orb through openWorkbench.
 */
import type { Page } from '@playwright/test'
import { agreeToAi, expect, holdBack, reloadSignedIn, signIn, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

/**
 * Returns once the orb can be seen, so callers may click or measure it at once. The sheet is a
 * locator, looked up anew at each use, which is why the one from before a reload still serves
 * after it.
 */
async function openWorkbench(page: Page) {
  await new Messenger(page).open(/门店月报/)
  await page.getByRole('button', { name: '工作台', exact: true }).click()
  const orb = page.getByRole('button', { name: /^工作台小助手/ })
  await expect(orb).toBeVisible()
  return { orb, sheet: page.getByRole('dialog', { name: '工作台小助手' }) }
}

test('the workbench’s assistant does what it is told, and its conversation is found again', async ({
  account,
  app,
  sandbox,
}) => {
  // Triples the time limit, from the configured 90 seconds to 270.
  test.slow()
  sandbox.control({ action: 'busyWorkbench', account: account.username })
  await signIn(app, account, { remember: true })
  const { orb, sheet } = await openWorkbench(app)

  // The answer comes while nobody looks.
  const answer = await holdBack(app, '**/workbench-assistant')
  await orb.click()
  await sheet.getByRole('textbox').fill('新建任务：核对库存')
  await sheet.getByRole('textbox').press('Enter')
  await agreeToAi(app)
  await expect(sheet.getByRole('button', { name: '停止' })).toBeVisible()
  await app.keyboard.press('Escape')
  await expect(sheet).toBeHidden()
  // Let go only now that the sheet is hidden; an earlier reply would arrive under the user's eyes.
  answer()
  await app.getByRole('button', { name: '已回复' }).click()
  await expect(sheet.getByText('新建任务「核对库存」')).toBeVisible()

  // Without a network the question stays, and so does what is typed since.
  await app.route('**/workbench-assistant', (route) => route.abort())
  await sheet.getByRole('textbox').fill('现在呢')
  await sheet.getByRole('textbox').press('Enter')
  // What may have been done is looked at first.
  await sheet.getByRole('button', { name: '查看任务' }).click()
  await expect(sheet).toBeHidden()
  await expect(app.getByRole('tab', { name: /^任务/ })).toHaveAttribute('aria-selected', 'true')
  await app.keyboard.press('Escape')
  await app.unroute('**/workbench-assistant')
  await orb.click()
  // Typed before the retry, to show that the retry sends the failed question and leaves this draft
  // alone.
  await sheet.getByRole('textbox').fill('还没写完')
  await sheet.getByRole('button', { name: '重试' }).click()
  await expect(sheet.getByText(/未完成的任务/)).toHaveCount(2)
  await expect(sheet.getByRole('textbox')).toHaveText('还没写完')
  await app.keyboard.press('Escape')

  // A drag leaves the orb at the other side, and isn't a tap.
  const { x, y } = (await orb.boundingBox())!
  await app.mouse.move(x + 20, y + 20)
  await app.mouse.down()
  // At a width of 390 the pointer ends at x + 234, which is 214 to the right of where it pressed.
  await app.mouse.move(x + app.viewportSize()!.width * 0.6, y - 80, { steps: 5 })
  await app.mouse.up()
  // Polled, because the orb may still be moving after the release.
  await expect.poll(async () => (await orb.boundingBox())!.x).toBeGreaterThan(x + 200)
  await expect(sheet).toBeHidden()

  await reloadSignedIn(app)
  const again = await openWorkbench(app)
  expect((await again.orb.boundingBox())!.x).toBeGreaterThan(x + 200)
  await again.orb.click()
  await expect(sheet.getByText('新建任务「核对库存」')).toBeVisible()
  await expect(sheet.getByRole('textbox')).toHaveText('还没写完')
})

test('a photo for a comment or for the assistant is there, though Android ended the app while the camera was open', async ({
  account,
  app,
  sandbox,
}) => {
  test.slow()
  sandbox.control({ action: 'busyWorkbench', account: account.username })
  await app.goto(`${sandbox.url}/?shell=android`)
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(app, account, { remember: true })
  const comment = async () => {
    await openWorkbench(app)
    await app.getByRole('button', { name: /^成果/ }).click()
    const drawer = app.getByRole('dialog', { name: '工作台面板切换' })
    await drawer.getByText('门店客流周报').first().click()
    return app.getByRole('article', { name: '成果详情' })
  }
  const question = async () => {
    const { orb, sheet } = await openWorkbench(app)
    await orb.click()
    return sheet
  }
  for (const write of [comment, question]) {
    const place = await write()
    await place.getByRole('button', { name: '更多', exact: true }).click()
    await app.getByRole('menuitem', { name: '拍照' }).click()
    await app.getByRole('button', { name: 'Take it, while the phone ends the app' }).click()
    // The app has started over, so the whole way in is walked again before the photo is looked
    // for.
    await write()
    await expect(place.getByRole('button', { name: /^移除/ })).toBeVisible()
    await app.reload()
  }
})
