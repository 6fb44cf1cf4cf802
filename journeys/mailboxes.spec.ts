import type { Page } from '@playwright/test'
import { expect, signIn, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const shown = (page: Page) => button(page, /^切换邮箱/).textContent()

async function openMail(page: Page) {
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
  await page.getByRole('button', { name: /^组织 / }).click()
  await button(page, '邮箱').click()
}

async function addAccount(page: Page) {
  await button(page, /^切换邮箱/).click()
  await button(page, '添加邮箱').click()
}

test('mailboxes are added with a code, in the browser and with servers of their own, and follow the user', async ({
  account,
  app: page,
  sandbox,
}) => {
  const order = (action: string, fields: object) => sandbox.control({ action, ...fields })
  const mailbox = (domain: string) => {
    const email = `${account.username}@${domain}`
    return order('mailbox', { email, mails: 5 }) as { email: string; password: string }
  }
  await page.goto(`${sandbox.url}/?shell=android`)
  await button(page, '同意').click()
  await signIn(page, account)
  await openMail(page)

  await test.step('the first one is shown at once, and its mail can be answered', async () => {
    const { email, password } = mailbox('163.com')
    await button(page, '添加邮箱').click()
    await field(page, '邮箱').fill(email)
    await field(page, '名称').fill('个人')
    await page.getByLabel('授权码', { exact: true }).fill(password)
    await button(page, '保存并同步').click()
    await expect(page.getByText('已同步')).toBeVisible()
    expect(await shown(page)).toBe('个人')
    const unread = async () => Number((await button(page, /^收件箱/).innerText()).replace(/\D/g, ''))
    const before = await unread()
    await page.getByRole('button', { name: /^未读 Rachel Chen/ }).click()
    await button(page, '回复').click()
    await expect(field(page, '收件人')).toHaveValue('chen@163.com')
    await button(page, '发送').click()
    await page.getByRole('alertdialog').getByRole('button', { name: '发送' }).click()
    await expect(button(page, /^发件箱/)).toBeVisible()
    await expect.poll(unread).toBe(before - 1)
    const { mails } = order('mailsIn', { email: 'chen@163.com' }) as { mails: { from: string }[] }
    expect(mails[0]?.from).toBe(email)
  })

  await test.step('a lost question leaves the sign-in page open until the user has agreed', async () => {
    const { email } = mailbox('outlook.com')
    await page.route('**/mail/oauth/status*', (route) => route.abort(), { times: 1 })
    await addAccount(page)
    const lost = page.waitForEvent('requestfailed')
    await page.getByRole('button', { name: /^Hotmail/ }).click()
    await lost
    await page.frameLocator('iframe').getByRole('link', { name: email }).click()
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await expect.poll(() => shown(page)).toBe(account.username)
    await expect(button(page, 'Archive')).toBeVisible()
  })

  await test.step('servers that were entered without a network reach the other devices later', async () => {
    await button(page, /^切换邮箱/).click()
    await page
      .getByRole('dialog')
      .getByRole('button', { name: /@163\.com/ })
      .click()
    await expect.poll(() => shown(page)).toBe('个人')
    await button(page, /^切换邮箱/).click()
    await button(page, '编辑邮箱').click()
    await button(page, '手动设置收发服务器').click()
    await page.getByLabel('IMAP password').fill('sandboxmailcode1')
    await page.route('**/account/mail-accounts**', (route) => route.abort())
    await button(page, 'Save').click()
    await expect(page.getByText('邮箱设置待同步')).toBeVisible()
    await page.unroute('**/account/mail-accounts**')
    await page.evaluate(() => window.dispatchEvent(new Event('online')))
    await expect(page.getByText('邮箱设置待同步')).toBeHidden()
    await button(page, /^切换邮箱/).click()
    await button(page, '编辑邮箱').click()
    await expect(button(page, '恢复账号默认设置')).toBeVisible()
  })
})
