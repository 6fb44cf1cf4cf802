import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build, type InlineConfig, preview } from 'vite'
import { chromiumPath } from '../scripts/chromium.ts'
import type { Frames } from './streaming/page.tsx'

/** A long reply on a slow phone: how long the frames take while it streams in. */

const slowdown = 4

const outDir = await mkdtemp(join(tmpdir(), 'streaming-'))
const options = {
  configFile: false,
  root: join(import.meta.dirname, 'streaming'),
  logLevel: 'warn',
  plugins: [react({ compiler: true })],
  build: {
    outDir,
    emptyOutDir: true,
    rolldownOptions: { input: join(import.meta.dirname, 'streaming/page.html') },
  },
} satisfies InlineConfig
await build(options)
const server = await preview({ ...options, preview: { port: 0 } })
const browser = await chromium.launch({ executablePath: chromiumPath() })

try {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 2 })
  page.on('pageerror', (error) => console.error(error))
  await page.goto(`${server.resolvedUrls?.local[0]}page.html`)
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  await devTools.send('Performance.enable')

  const busy = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics')
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
  }
  const run = async (length: number, pieces: number) => {
    const before = await busy()
    const { frames, finish } = await page.evaluate(
      ([size, count]) =>
        (window as unknown as { stream: (size: number, count: number) => Promise<Frames> }).stream(
          size!,
          count!,
        ),
      [length, pieces],
    )
    const sorted = frames.toSorted((a, b) => a - b)
    return {
      p95: sorted[Math.floor(sorted.length * 0.95)]!,
      max: sorted.at(-1)!,
      work: (await busy()) - before,
      finish,
    }
  }

  const short = await run(50_000, 500)
  report('95 of 100 frames while 50 kB stream in, ms', short.p95, 33.4)
  report('the longest frame, ms', short.max, 150)
  report('the frame in which the finished message takes over, ms', short.finish, 150)
  const long = process.env.SHORT ? short : await run(200_000, 2000)
  report('work for 200 kB against 50 kB, times', long.work / short.work, 5)
  report('95 of 100 frames while 200 kB stream in, ms', long.p95, 33.4)
  console.log(short, long)
} finally {
  await browser.close()
  await server.close()
  await rm(outDir, { recursive: true })
}

function report(what: string, value: number, allowed: number) {
  const verdict = value <= allowed ? 'ok' : 'MISSED'
  if (value > allowed) process.exitCode = 1
  console.log(`${what}: ${value.toFixed(1)} (at most ${allowed}) ${verdict}`)
}
