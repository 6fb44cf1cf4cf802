import { chromium } from '@playwright/test'
import { startSandbox } from '../sandbox/server.ts'
const sandbox = await startSandbox({ app: 'dev', speed: 4, port: 0 } as never)
const account = (await sandbox.control({ action: 'account' })) as { username: string; password: string }
const browser = await chromium.launch({ executablePath: '/usr/bin/chromium' })
const page = await browser.newPage({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, locale: 'zh-CN', hasTouch: true })
page.on('pageerror', (e) => console.log('PAGEERR', e.message.slice(0, 500)))
page.on('console', (m) => { if (m.type() === 'error') console.log('ERR', m.text().slice(0, 300)) })
await page.addInitScript(() => localStorage.setItem('tovra.a2hs.v1', '1'))
await page.goto(sandbox.url)
await page.getByRole('radio', { name: '账号密码' }).click({ timeout: 60000 })
await page.getByLabel('账号', { exact: true }).fill(account.username)
await page.getByLabel('密码', { exact: true }).fill(account.password)
await page.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
await page.getByRole('button', { name: '登录并连接' }).click()
await page.getByRole('navigation').getByRole('button', { name: '助理' }).click()
await page.waitForTimeout(2500)
let n = 0
const shot = async (name: string) => { await page.screenshot({ path: `/tmp/app-${n++}-${name}.png` }) }
await shot('open')
const field = page.getByRole('textbox', { name: /发消息给 Pemberlo|可补充/ })
const words = process.argv.slice(2)
for (const [i, word] of words.entries()) {
  await field.fill(word); await field.press('Enter')
  if (i === 0) await page.getByRole('button', { name: '同意', exact: true }).click()
  await page.waitForTimeout(1200); await shot(`${i}-live`)
  await page.getByRole('button', { name: '停止', exact: true }).waitFor({ state: 'hidden', timeout: 40000 }).catch(() => console.log('still running'))
  await page.waitForTimeout(700)
  if (process.env.OPEN) { const g = page.getByRole('button', { name: /查看过程/ }).last(); if (await g.isVisible().catch(() => false)) { await g.click(); await page.waitForTimeout(500) } }
  await shot(`${i}-done`)
}
console.log('faults', JSON.stringify(sandbox.faults(account.username)).slice(0, 600))
await browser.close(); await sandbox.close(); process.exit(0)
