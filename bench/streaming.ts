import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build, type InlineConfig, preview } from 'vite'
import { chromiumPath } from '../scripts/chromium.ts'
import type { Scenes } from './streaming/page.tsx'

/** A long reply and a long conversation on a phone whose processor is four times as slow as this one. */

const slowdown = 4
/** Two frames of a screen that shows sixty a second. */
const smooth = 33.5

interface FrameEvent {
  name: string
  args?: { frame_reporter?: { state: string } }
}

const root = join(import.meta.dirname, 'streaming')
const outDir = await mkdtemp(join(tmpdir(), 'streaming-'))
const options = {
  configFile: false,
  root,
  logLevel: 'warn',
  plugins: react({ compiler: true }),
  build: { outDir, emptyOutDir: true, rolldownOptions: { input: join(root, 'page.html') } },
} satisfies InlineConfig
await build(options)
const server = await preview({ ...options, preview: { port: 0 } })
const browser = await chromium.launch({ executablePath: chromiumPath() })

try {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 2 })
  page.on('pageerror', (error) => console.error(error))
  await page.goto(`${server.resolvedUrls?.local[0]}page.html`)
  await page.waitForFunction('window.scenes')
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  await devTools.send('Performance.enable')

  const workSoFar = async () => {
    const { metrics } = await devTools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0
  }
  const play = async <Name extends keyof Scenes>(name: Name, ...args: Parameters<Scenes[Name]>) => {
    const before = await workSoFar()
    const call = `scenes.${name}(...${JSON.stringify(args)})`
    const frames = ((await page.evaluate(call)) as number[] | undefined)?.toSorted((a, b) => a - b) ?? []
    return {
      work: (await workSoFar()) - before,
      most: frames[Math.floor(frames.length * 0.95)] ?? 0,
      longest: frames.at(-1) ?? 0,
    }
  }

  /** Scrolls up at 3500 pixels a second. */
  const lateFrames = async () => {
    const states: string[] = []
    devTools.on('Tracing.dataCollected', ({ value }) => {
      for (const event of value as unknown as FrameEvent[]) {
        const state = event.args?.frame_reporter?.state
        if (event.name === 'PipelineReporter' && state) states.push(state)
      }
    })
    const traceConfig = { includedCategories: ['cc', 'benchmark'] }
    await devTools.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig })
    const gesture = { x: 195, y: 400, yDistance: 18_000, speed: 3500, gestureSourceType: 'mouse' } as const
    await devTools.send('Input.synthesizeScrollGesture', gesture)
    const complete = new Promise((resolve) => devTools.once('Tracing.tracingComplete', resolve))
    await devTools.send('Tracing.end')
    await complete
    const shown = states.filter((state) => state.startsWith('STATE_PRESENTED')).length
    const dropped = states.filter((state) => state === 'STATE_DROPPED').length
    return (100 * dropped) / (shown + dropped)
  }

  await play('warmUp')
  const short = await play('stream', 50_000, 500)
  report('50 kB stream in, 95 of 100 frames, ms', short.most, smooth)
  report('the longest of them, ms', short.longest, 150)
  const finish = await play('finish', 50_000)
  report('the stored message takes over, longest frame, ms', finish.longest, 150)
  const long = await play('stream', 200_000, 2000)
  report('200 kB stream in, 95 of 100 frames, ms', long.most, smooth)
  report('work for 200 kB as a multiple of that for 50 kB', long.work / short.work, 5)
  await play('fill', 500)
  report('frames that come late while a finger scrolls through 500 messages, %', await lateFrames(), 5)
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
