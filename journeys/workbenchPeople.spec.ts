/*
 * One journey on a busy workbench, from a group member at work to the card of that work. It then
 * cuts the connection and checks that the cards stay as many as before and that none claims to
 * have just finished. Last, it widens the screen and opens a result, after which a single
 * data-saver group is left.
 */
import { expect, test } from './fixture.ts'
import { Messenger } from './Messenger.ts'

test('who is at work leads to what they work on, and a lost connection ends no work', async ({
  account: { username },
  sandbox,
  signedIn,
}) => {
  test.slow()
  sandbox.control({ action: 'busyWorkbench', account: username })
  sandbox.control({ action: 'holdWork', account: username, on: true })
  await new Messenger(signedIn).open(/门店月报/)
  await signedIn.getByRole('button', { name: '工作台', exact: true }).click()
  await signedIn.getByRole('button', { name: '群成员' }).click()
  const members = signedIn.getByRole('dialog', { name: '群成员' })
  await expect(members).toContainText('位协作中')
  await members.getByRole('button', { name: /机器人 执行中/ }).click()
  await expect(members).toBeHidden()
  const cards = signedIn.locator('article[data-live-card]')
  await expect(cards.filter({ hasText: '机器人' })).toBeInViewport()

  const count = await cards.count()
  const context = signedIn.context()
  await context.setOffline(true)
  // This notice has to come first: the two checks below would pass at once while the page hadn't
  // yet noticed the loss.
  await expect(signedIn.getByText('暂时无法读取活动').first()).toBeVisible()
  await expect(cards).toHaveCount(count)
  await expect(signedIn.getByText('刚完成')).toHaveCount(0)
  await context.setOffline(false)
  await expect(signedIn.getByText('暂时无法读取活动')).toHaveCount(0)

  await signedIn.setViewportSize({ width: 1024, height: 768 })
  await expect(signedIn.locator('svg g[data-saver]').first()).toBeAttached()
  await signedIn.getByRole('button', { name: '详情与讨论' }).last().click()
  await expect(signedIn.getByRole('article', { name: '成果详情' })).toBeVisible()
  await expect(signedIn.locator('svg g[data-saver]')).toHaveCount(1)
})
