/*
 * Tests the office from two sides: belonging to more than one organisation, and talking to its
 * assistant while the computer behind it changes. The sandbox plays whatever the user can't do on
 * the page, such as another founder's organisation or computers that come and go. In the second
 * test the order of those commands is what is being tested.
 */
import { Conversation } from './Conversation.ts'
import { expect, signIn, test } from './fixture.ts'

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
  // Needs the id returned by the founding just before. This makes the invitation that the button
  // "加入" accepts.
  sandbox.control({ action: 'recruit', account: account.username, org })
  await button('加入').click()
  await expect(button('加入')).toBeHidden()
  await button('云杉书店').click()
  await button('南山读书会').click()
  // The twelve the organisation was founded with, and the user who has just joined.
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
  app: page,
  sandbox,
}) => {
  const { username } = account
  const online = (device: string, online: boolean) =>
    sandbox.control({ action: 'online', account: username, device, online })
  const lease = (device: string) => sandbox.control({ action: 'leaseSpecialist', account: username, device })
  sandbox.control({ action: 'organisation', account: username })
  lease('pc-studio')
  // The assistant now belongs to a computer that is offline, so the route opened next has nobody
  // to answer and must show that it waits.
  online('pc-studio', false)
  await page.goto(`${sandbox.url}/?shell=android&route=code:pc-studio:oa-${username}`)
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await signIn(page, account)
  await expect(page.getByText('正在恢复 OA 专员对话，请稍候…')).toBeVisible()

  online('pc-studio', true)
  const chat = new Conversation(page)
  await chat.field.fill('请假还剩几天')
  // Marks this very element in the page. When the mark is gone, the field has been built anew, and
  // the text found in it must have been carried over instead of just left standing.
  await chat.field.evaluate((field) => field.setAttribute('data-first', ''))
  // The second computer is there and has taken over before the first goes offline, so there is
  // always one that can answer.
  online('pc-server', true)
  lease('pc-server')
  // The first computer can't answer any more.
  online('pc-studio', false)
  await expect(page.locator('[data-first]')).toHaveCount(0)
  await expect(chat.field).toHaveText('请假还剩几天')
  await chat.field.press('Enter')
  await page.getByRole('button', { name: '同意', exact: true }).click()
  await expect(chat.message('请假还剩几天')).toBeVisible()
  await expect(page.getByRole('article')).toHaveCount(2)
})
