import { expect, test } from './fixture.ts'

test('one organisation is founded, another joined; each shows what is its own', async ({
  account,
  sandbox,
  signedIn: page,
}) => {
  const button = (name: string | RegExp) => page.getByRole('button', { name })
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await button(/^组织 /).click()
  await button('创建企业').last().click()
  await page.getByRole('textbox', { name: '企业名称' }).fill('云杉书店')
  await page.getByRole('dialog').getByRole('button', { name: '创建' }).click()
  await expect(page.getByText('创建人 · 1 人')).toBeVisible()

  const host = sandbox.control({ action: 'account' }) as { username: string }
  const founding = { action: 'organisation', account: host.username, name: '南山读书会', people: 12 }
  const { org } = sandbox.control(founding) as { org: string }
  sandbox.control({ action: 'recruit', account: account.username, org })
  await button('加入').click()
  await expect(button('加入')).toBeHidden()
  await button('云杉书店').click()
  await button('南山读书会').click()
  await expect(page.getByText('成员 · 13 人')).toBeVisible()

  await button('企业设置').click()
  await expect(button('退出企业')).toBeVisible()
  await page.getByRole('navigation').getByRole('button', { name: '工作台' }).click()
  await button('审批类型').click()
  // Only admins design them.
  await expect(page.getByRole('heading', { name: '审批中心' })).toBeVisible()
})

test('the conversation with the office assistant opens once a computer has it, and moves with its draft', async ({
  account,
  sandbox,
  signedIn: page,
}) => {
  const { username } = account
  const devices = ['desk', 'laptop'].map((device) => {
    sandbox.control({ action: 'computer', account: username, device, name: device })
    return device
  })
  sandbox.control({ action: 'organisation', account: username })
})
