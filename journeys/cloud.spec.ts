import { expect, signIn, test } from './fixture.ts'

test('an assistant in the cloud stands among the computers and answers without the relay’s socket', async ({
  app,
  account,
  sandbox,
}) => {
  await sandbox.control({ action: 'cloud', account: account.username })
  await signIn(app, account)
  await app.getByRole('navigation').getByRole('button', { name: '助理' }).click()
  await app.getByRole('button', { name: /切换助理/ }).click()
  await app.getByRole('button', { name: '全部助理与电脑' }).click()
  await app.getByRole('button', { name: /^我的云 Nimbra/ }).click()
  await expect(app.getByText('我做事的时候你也可以接着发消息')).toBeVisible()

  const field = app.getByRole('textbox', { name: /发消息给 Pemberlo|可补充/ })
  const say = async (text: string) => {
    await field.fill(text)
    await field.press('Enter')
  }
  await say('谢谢')
  await app.getByRole('button', { name: '同意', exact: true }).click()
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toBeVisible()

  const outage = app.getByText('离线中,展示的是缓存内容')
  await sandbox.control({ action: 'cut', account: account.username, ms: 60_000 })
  await expect(outage).toBeVisible()
  await say('长文')
  await expect(app.getByRole('heading', { name: /小工具/ })).toBeVisible()
  await app.getByRole('button', { name: '停止', exact: true }).click()
  await expect(app.getByText('已停止')).toBeVisible()
  await say('继续')
  await expect(app.getByText('好，接着刚才的做。上一步已经存好了，没有丢东西。')).toBeVisible()
  await expect(outage).toBeVisible()

  await sandbox.control({ action: 'cut', account: account.username })
  await expect(outage).toBeHidden({ timeout: 20_000 })
  await expect(app.getByText('不客气。还有什么要一起看的吗？')).toHaveCount(1)
  await expect(app.getByText('好，接着刚才的做。上一步已经存好了，没有丢东西。')).toHaveCount(1)
})
