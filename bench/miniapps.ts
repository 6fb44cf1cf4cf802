import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build, type InlineConfig, preview } from 'vite'
import { startSandbox } from '../sandbox/server.ts'
import { chromiumPath } from '../scripts/chromium.ts'
import { median } from './measure/median.ts'
import { report } from './measure/report.ts'

/** Opening a small app on a phone whose processor is four times as slow as this one. */

const slowdown = 4
const app = 'convert-inch'

const sandbox = await startSandbox()
for (const region of ['cn', 'intl'])
  process.env[`VITE_RELAY_${region.toUpperCase()}`] = `${sandbox.url.replace('http', 'ws')}/${region}`
const root = join(import.meta.dirname, 'miniapps')
const outDir = await mkdtemp(join(tmpdir(), 'miniapps-'))
const options = {
  configFile: false,
  root,
  publicDir: join(import.meta.dirname, '..', 'public'),
  logLevel: 'warn',
  plugins: [react({ compiler: true })],
  build: { outDir, emptyOutDir: true, target: 'esnext', rolldownOptions: { input: join(root, 'page.html') } },
} satisfies InlineConfig
await build(options)
const server = await preview({ ...options, preview: { port: 0 } })
const browser = await chromium.launch({ executablePath: chromiumPath() })

try {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 2 })
  const page = await context.newPage()
  page.on('pageerror', (error) => console.error(error))
  await page.goto(`${server.resolvedUrls?.local[0]}page.html`)
  const { username, password } = sandbox.demo
  await page.evaluate(`signIn('${sandbox.url}/cn', '${username}', '${password}')`)
  const devTools = await context.newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })

  const beyond: number[] = []
  for (let round = 0; round < 7; round++) {
    const alone = (await page.evaluate(`loadAlone('${app}')`)) as number
    const opened = (await page.evaluate(`openApp('${app}')`)) as number
    await page.getByRole('button', { name: '关闭' }).first().click()
    await page.waitForTimeout(500)
    beyond.push(opened - alone)
  }
  report('until a small app is there, beyond its own load, ms', median(beyond), 500)
} finally {
  await browser.close()
  await server.close()
  await sandbox.close()
  await rm(outDir, { recursive: true })
}
