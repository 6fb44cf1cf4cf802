import type { Page } from '@playwright/test'
import { endInWebKit, expect, signIn, test } from './fixture.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

async function write(page: Page, to: string, subject: string) {
  await button(page, '写邮件').click()
  await field(page, '收件人').fill(to)
  await field(page, '主题').fill(subject)
  await field(page, '正文').fill('七点见。')
}

async function showAccount(page: Page, email: string) {
  await button(page, /^切换邮箱/).click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: new RegExp(email) })
    .click()
}

const confirmSending = (page: Page) =>
  page.getByRole('alertdialog', { name: '确认发送' }).getByRole('button', { name: '发送' }).click()

test('mails are read without a risk, and each that is written leaves once, from its own account', async ({
  account,
  app: page,
  sandbox,
}) => {
  const order = (action: string, fields: object) => sandbox.control({ action, ...fields })
  const arrived = (subject: string) => {
    const { mails } = order('mailsIn', { email: 'lin@163.com' }) as {
      mails: { subject: string; from: string }[]
    }
    return mails.filter((mail) => mail.subject === subject).map(({ from }) => from)
  }
  const images = () => (order('mailImages', {}) as { urls: string[] }).urls.length
  const own = `${account.username}@163.com`
  const second = `${account.username}@126.com`
  for (const email of [own, second]) {
    order('mailbox', { email, mails: 30, hostile: true })
    order('mailAccount', { account: account.username, email })
  }
  await page.goto(`${sandbox.url}/?shell=android`)
  await button(page, '同意').click()
  await signIn(page, account, { remember: true })
  const openMail = async () => {
    await page.getByRole('navigation').getByRole('button', { name: '我的' }).click()
    await page.getByRole('button', { name: /^组织 / }).click()
    await button(page, '邮箱').click()
  }
  await openMail()

  await showAccount(page, own)

  const letter = page.frameLocator('iframe[title="邮件正文"]')
  await test.step('two megabytes of open tags don’t stop anything', async () => {
    await page.getByRole('button', { name: /Two megabytes of open tags/ }).click()
    await expect(letter.getByText('Still here')).toBeVisible()
    await button(page, '邮箱').click()
  })

  await test.step('an attachment is handed to the phone', async () => {
    await page
      .getByRole('button', { name: /周六的路线/ })
      .first()
      .click()
    await page.getByRole('button', { name: /^保存 路线/ }).click()
    await expect(page.getByText(/^路线-\d+\.csv, \d+ bytes$/)).toBeVisible()
    await button(page, 'Cancel').click()
    await expect(page.getByRole('button', { name: /^保存 路线/ })).toBeEnabled()
    await expect(page.getByRole('alert')).toHaveCount(0)
    await button(page, '邮箱').click()
  })

  await test.step('two taps ask once and send once, and the mail is no draft any more', async () => {
    await write(page, 'lin@163.com', '周六七点')
    await button(page, '发送').dblclick()
    await confirmSending(page)
    await expect(button(page, /^发件箱/)).toBeVisible()
    expect(arrived('周六七点')).toEqual([own])
    await expect(page.getByRole('button', { name: /^草稿: / })).toHaveCount(0)
  })

  await test.step('a line that breaks while sending leaves the user to look, and sends nothing again', async () => {
    order('mailTrouble', { email: own, code: 'lost', command: 'send' })
    await write(page, 'lin@163.com', '周日七点')
    await button(page, '发送').click()
    await confirmSending(page)
    await expect(page.getByText(/^发送结果未知/)).toBeVisible()
    await button(page, '发送').click()
    await expect(page.getByText(/这封草稿不能重发/)).toBeVisible()
    expect(arrived('周日七点')).toEqual([own])
    await button(page, '取消').click()
    await button(page, '草稿: 周日七点').click()
    await expect(page.getByText(/^发送结果未知/)).toBeVisible()
    await button(page, '取消').click()
  })

  await test.step('a phone that takes itself for offline while the relay answers sends all the same', async () => {
    await page.evaluate(
      () => void Object.defineProperty(navigator, 'onLine', { value: false, configurable: true }),
    )
    await write(page, 'lin@163.com', '周一七点')
    await button(page, '发送').click()
    await confirmSending(page)
    await expect(button(page, '写邮件')).toBeVisible()
    expect(arrived('周一七点')).toEqual([own])
    await page.evaluate(() => Reflect.deleteProperty(navigator, 'onLine'))
  })

  await test.step('what is written outlives a reload, and is dropped by whoever goes back unless it was saved', async () => {
    await write(page, 'lin@163.com', '还没写完')
    await button(page, '保存草稿').click()
    await expect(page.getByText('草稿已保存')).toBeVisible()
    await page.reload()
    await openMail()
    await expect(field(page, '主题')).toHaveValue('还没写完')
    await button(page, '取消').click()
    await button(page, '草稿: 还没写完').click()
    await field(page, '主题').fill('不写了')
    await button(page, '删除草稿').click()
    await page.getByRole('alertdialog').getByRole('button', { name: '删除' }).click()
    await expect(button(page, '写邮件')).toBeVisible()
    await expect(page.getByRole('button', { name: /^草稿: 还没写完/ })).toHaveCount(0)
    await button(page, '写邮件').click()
    await expect(field(page, '主题')).toHaveValue('')
    await button(page, '取消').click()
  })

  await test.step('a letter fetches its pictures when asked to, and its links open beside it', async () => {
    const before = images()
    await page.getByRole('button', { name: /青桐月报 第 1 期/ }).click()
    const link = page.getByRole('link', { name: '书单' })
    await expect(link).toBeVisible()
    expect(images()).toBe(before)
    await button(page, '加载远程图片').click()
    await expect(letter.getByRole('img').first()).toBeVisible()
    await endInWebKit(page, 'event for new tabs')
    const opened = page.waitForEvent('popup')
    await link.click()
    await (await opened).close()
    await expect(letter.getByText('新办公室、三个项目')).toBeVisible()
    await button(page, '邮箱').click()
  })

  await test.step('what was begun in an account that is gone doesn’t leave from another one', async () => {
    await showAccount(page, second)
    await write(page, 'lin@163.com', '从第二个邮箱')
    order('mailAccountGone', { account: account.username, email: second })
    const heard = page.waitForResponse(/\/account\/mail-accounts/)
    await page.evaluate(() => window.dispatchEvent(new Event('online')))
    await heard
    await button(page, '发送').click()
    await confirmSending(page)
    await expect(page.getByText('这个邮箱账号已被移除。')).toBeVisible()
    await expect(field(page, '主题')).toHaveValue('从第二个邮箱')
    expect(arrived('从第二个邮箱')).toEqual([])
  })
})
