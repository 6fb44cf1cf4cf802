import type { Page } from '@playwright/test'
import { expect, reloadSignedIn, signIn, test } from './fixture.ts'

// The relay counts by the days of this zone: elsewhere it can’t tell at all hours what today has cost.
test.use({ timezoneId: 'UTC' })

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const openMe = (page: Page) =>
  page
    .getByRole('navigation')
    .getByRole('button', { name: /^(我的|Me)/ })
    .click()

test('another nickname stands on the card as soon as its editor is left', async ({ signedIn }) => {
  await openMe(signedIn)
  await button(signedIn, '个人账号').click()
  await button(signedIn, /^头像与资料/).click()
  await button(signedIn, /^昵称/).click()
  await field(signedIn, '昵称').fill('夏禾')
  await button(signedIn, '返回').click()
  await expect(button(signedIn, /^昵称 夏禾/)).toBeVisible()
  await button(signedIn, '返回').click()
  await button(signedIn, '返回').click()
  await expect(signedIn.getByText('夏禾')).toBeVisible()
  await expect(button(signedIn, '个人账号')).toHaveAccessibleDescription(/^夏禾/)
  await expect(button(signedIn, '消耗统计')).toHaveAccessibleDescription(/^今日消耗 /)
})

test('a name that was being typed is there again after a reload', async ({ app, account }) => {
  await signIn(app, account, { remember: true })
  const openEditor = async () => {
    await openMe(app)
    await button(app, '个人账号').click()
    await button(app, /^头像与资料/).click()
    await button(app, /^昵称/).click()
  }
  await openEditor()
  await field(app, '昵称').fill('半个名')
  await reloadSignedIn(app)
  await openEditor()
  await expect(field(app, '昵称')).toHaveValue('半个名')
})

test('with a new password the app goes on, and the old one opens nothing any more', async ({
  signedIn,
  account,
  sandbox,
}) => {
  await openMe(signedIn)
  await button(signedIn, '个人账号').click()
  await button(signedIn, /^账号与安全/).click()
  await button(signedIn, '修改').click()
  await field(signedIn, '当前密码').fill(account.password)
  await field(signedIn, '新密码').fill('something new')
  await field(signedIn, '再输一次新密码').fill('something new')
  await button(signedIn, '确认').click()
  await expect(signedIn.getByText('密码已更新。')).toBeVisible()
  await button(signedIn, '返回').click()
  await expect(signedIn.getByRole('status')).toHaveText('已连接中继')
  expect(sandbox.world.accounts.get(account.username)?.password).toBe('something new')

  await button(signedIn, '退出登录').click()
  await signedIn.getByRole('radio', { name: '账号密码' }).click()
  await field(signedIn, '密码').fill(account.password)
  await signedIn.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
  await button(signedIn, '登录并连接').click()
  await expect(signedIn.getByRole('alert')).toHaveText('账号或密码不对')
})

test('language, look and size of the texts hold at once and after a reload', async ({ app, account }) => {
  await signIn(app, account, { remember: true })
  await openMe(app)
  await button(app, /^偏好设置/).click()
  await button(app, /^字体大小/).click()
  await app.getByRole('slider').press('End')
  await app.getByRole('slider').press('ArrowLeft')
  await app.keyboard.press('Escape')
  await button(app, /^外观/).click()
  await button(app, '深色').click()
  await button(app, /^语言/).click()
  await button(app, /English/).click()
  const look = () =>
    app.evaluate(() => {
      const { dataset, lang, style } = document.documentElement
      return [lang, dataset.theme, style.getPropertyValue('--im-font-scale')]
    })
  await expect(button(app, /^Text size 2×/)).toBeVisible()
  await expect.poll(look).toEqual(['en', 'dark', '2'])
  await reloadSignedIn(app)
  await openMe(app)
  await expect(button(app, /^Preferences/)).toBeVisible()
  await expect.poll(look).toEqual(['en', 'dark', '2'])
})
