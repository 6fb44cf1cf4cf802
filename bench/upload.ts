import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { chromium } from '@playwright/test'
import { build, type InlineConfig, preview } from 'vite'
import { startSandbox } from '../sandbox/server.ts'
import { chromiumPath } from '../scripts/chromium.ts'
import type { Scenes } from './upload/page.ts'

/** A large file on its way to the local relay, beside the same requests from a bare `fetch`. */

const MB = 1_000_000
const fileSize = 200 * MB
const rounds = 3

const root = join(import.meta.dirname, 'upload')
const outDir = await mkdtemp(join(tmpdir(), 'upload-'))
const options = {
  configFile: false,
  root,
  logLevel: 'warn',
  build: {
    outDir,
    emptyOutDir: true,
    target: 'esnext',
    rolldownOptions: { input: join(root, 'page.html') },
  },
} satisfies InlineConfig
await build(options)
const server = await preview({ ...options, preview: { port: 0 } })
const sandbox = await startSandbox()
const browser = await chromium.launch({ executablePath: chromiumPath() })

try {
  const file = join(outDir, 'film.bin')
  await writeFile(file, Buffer.alloc(fileSize, 'a film of nothing but letters '))
  const token = sandbox.world.tokens.issue(sandbox.world.accounts.get(sandbox.demo.username)!)
  const page = await browser.newPage()
  await page.goto(`${server.resolvedUrls?.local[0]}page.html`)
  await page.waitForFunction('window.scenes')
  await page.setInputFiles('input', file)
  const devTools = await page.context().newCDPSession(page)
  const memory = async () => {
    const { usedSize, backingStorageSize = 0 } = (await devTools.send('Runtime.getHeapUsage')) as {
      usedSize: number
      backingStorageSize?: number
    }
    return usedSize + backingStorageSize
  }

  const seconds = async (scene: keyof Scenes) => {
    const start = performance.now()
    await page.evaluate(`scenes.${scene}(${JSON.stringify(sandbox.url)}, ${JSON.stringify(token)})`)
    return (performance.now() - start) / 1000
  }

  await seconds('upload')
  const before = await memory()
  let most = 0
  const watching = setInterval(async () => {
    most = Math.max(most, await memory().catch(() => 0))
  }, 50)
  for (let round = 0; round < 2; round++) await seconds('upload')
  clearInterval(watching)

  // What else runs on this machine only ever makes a round slower.
  const fastest = {
    upload: Number.POSITIVE_INFINITY,
    bare: Number.POSITIVE_INFINITY,
    prepared: Number.POSITIVE_INFINITY,
  }
  for (let round = 0; round < rounds; round++) {
    await seconds('prepare')
    for (const scene of ['prepared', 'bare', 'upload'] as const)
      fastest[scene] = Math.min(fastest[scene], await seconds(scene))
  }
  const speed = (scene: keyof typeof fastest) => (fileSize / MB / fastest[scene]).toFixed(0)
  console.log(
    `200 MB in parts: ${speed('upload')} MB a second, of ${speed('prepared')} that this relay takes`,
  )
  report(
    'of the speed of a bare fetch',
    fastest.bare / fastest.upload,
    (share) => share >= 0.7,
    'at least 0.7',
  )
  report('MB more in memory meanwhile', (most - before) / MB, (size) => size <= 60, 'at most 60')
} finally {
  await browser.close()
  await sandbox.close()
  await server.close()
  await rm(outDir, { recursive: true })
}

function report(what: string, value: number, isMet: (value: number) => boolean, limit: string) {
  if (!isMet(value)) process.exitCode = 1
  console.log(`${what}: ${value.toFixed(2)} (${limit}) ${isMet(value) ? 'ok' : 'MISSED'}`)
}
