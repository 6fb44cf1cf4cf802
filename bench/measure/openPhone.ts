import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { startSandbox } from '../../sandbox/server.ts'
import { chromiumPath } from '../../scripts/chromium.ts'

const slowdown = 4
/** A microphone and a camera for whoever calls. */
const fakeDevices = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']

/** The built app with a sandbox of its own, and scripts of `bench/` that watch the page from its start. */
export async function openPhone(...watching: string[]) {
  const sandbox = await startSandbox({ app: 'dist' })
  const browser = await chromium.launch({ executablePath: chromiumPath(), args: fakeDevices })
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    locale: 'zh-CN',
    hasTouch: true,
  })
  const page = await context.newPage()
  const devTools = await context.newCDPSession(page)
  await page.addInitScript(() => localStorage.setItem('tovra.a2hs.v1', '1'))
  for (const file of watching) await page.addInitScript({ path: join(import.meta.dirname, '..', file) })

  return {
    sandbox,
    browser,
    page,
    devTools,
    /** Makes the phone's processor four times as slow as this one, or as fast again. */
    slow: (isSlow = true) => devTools.send('Emulation.setCPUThrottlingRate', { rate: isSlow ? slowdown : 1 }),
    /** With a query such as "?shell=android" the page plays a phone's native shell. */
    async signIn(shell = '') {
      const { username, password } = sandbox.demo
      await page.goto(`${sandbox.url}/${shell}`)
      if (shell) await page.getByRole('button', { name: '同意', exact: true }).click()
      await page.getByRole('radio', { name: '账号密码' }).click()
      await page.getByLabel('账号', { exact: true }).fill(username)
      await page.getByLabel('密码', { exact: true }).fill(password)
      await page.getByRole('checkbox', { name: /记住密码/ }).check()
      await page.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
      await page.getByRole('button', { name: '登录并连接' }).click()
      await page.getByRole('navigation').waitFor()
    },
    async close() {
      await browser.close()
      await sandbox.close()
    },
  }
}
