/*
 * Saves a new attendance group twice, the first time with its answer thrown away, and checks that
 * one group is left, under the later name.
 */
import { expect, test } from './fixture.ts'

test('a new attendance group whose answer is lost is there once, though it is saved again', async ({
  account,
  sandbox,
  signedIn: page,
}) => {
  sandbox.control({ action: 'organisation', account: account.username })
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await button(/^组织 /).click()
  await button('考勤打卡').click()
  await page.getByRole('radio', { name: '设置' }).check()
  // No limit of times is set: any POST to this address reaches the relay and loses its answer,
  // while other methods pass untouched.
  await page.route('**/attendance/groups', async (route) => {
    if (route.request().method() !== 'POST') return route.continue()
    await route.fetch()
    await route.abort()
  })
  await button('新建考勤组').click()
  await page.getByLabel('组名').fill('晚班')
  await button('保存').click()
  await expect(page.getByRole('alert')).toBeVisible()
  // The new name tells the outcomes apart. Had the second save created another group, 晚班 would
  // still stand beside 夜班.
  await page.getByLabel('组名').fill('夜班')
  await button('保存').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(button(/^夜班/)).toHaveCount(1)
  await expect(button(/^晚班/)).toBeHidden()
})
