import type { Page } from '@playwright/test'
import { expect, signIn, test } from './fixture.ts'

interface PlayedPhone {
  calls: { plugin: string; method: string }[]
  emit(plugin: string, event: string, data: object): void
}

const pressBack = (page: Page) =>
  page.evaluate(() => (window as unknown as { phone: PlayedPhone }).phone.emit('App', 'backButton', {}))

const isMinimised = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { phone: PlayedPhone }).phone.calls.some(({ method }) => method === 'minimizeApp'),
  )

test('in a phone’s shell the sign-in outlives the app, and Back closes what is open and then leaves', async ({
  app,
  account,
  sandbox,
}) => {
  const whole = await app.request.get(`${sandbox.url}/?shell=android`)
  expect(await whole.text()).toContain('</html>')
  await app.goto(`${sandbox.url}/?shell=android`)
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await app.getByRole('radio', { name: '账号密码' }).click()
  await app.getByRole('checkbox', { name: /记住密码/ }).check()
  await signIn(app, account)
  await app.reload()
  await expect(app.getByRole('navigation')).toBeVisible()

  await app.getByRole('button', { name: '更多', exact: true }).click()
  await expect(app.getByRole('menu')).toBeVisible()
  await pressBack(app)
  await expect(app.getByRole('menu')).toBeHidden()
  expect(await isMinimised(app)).toBe(false)
  await pressBack(app)
  await expect.poll(() => isMinimised(app)).toBe(true)
  expect(sandbox.faults().filter((fault) => !fault.account)).toEqual([])
})
