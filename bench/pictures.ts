/*
 * Builds a chat page with three photos, serves it and drives it in Chromium with a slowed
 * processor. First a photo is opened five times while the screen is filmed, and the page's own
 * `look` tells in which frames the viewer and the photo are to be seen. Then the viewer stays open
 * for three rounds of finger movements, while a trace records what became of the frames. A result
 * above its limit makes the process end with an error code, but the remaining measurements still
 * run.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type CDPSession, chromium, type Page } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build, type InlineConfig, preview } from 'vite'
import { chromiumPath } from '../scripts/chromium.ts'
import type { Scene } from './pictures/page.tsx'

/** Photos of 12 megapixels under the thumb, on a phone whose processor is four times as slow as this one. */

const slowdown = 4
/**
 * Half of the 390 by 844 viewport below; `drag` counts its positions from here.
 */
const [middle, centre] = [195, 422]

const root = join(import.meta.dirname, 'pictures')
const outDir = await mkdtemp(join(tmpdir(), 'pictures-'))
const options = {
  configFile: false,
  root,
  logLevel: 'warn',
  plugins: react({ compiler: true }),
  build: {
    outDir,
    emptyOutDir: true,
    target: 'esnext',
    rolldownOptions: { input: join(root, 'page.html') },
  },
} satisfies InlineConfig
await build(options)
const server = await preview({ ...options, preview: { port: 0 } })
const browser = await chromium.launch({ executablePath: chromiumPath() })
const context = await browser.newContext({
  viewport: { width: 390, height: 844 },
  deviceScaleFactor: 2,
  hasTouch: true,
})

try {
  const page = await context.newPage()
  page.on('pageerror', (error) => console.error(error))
  const devTools = await context.newCDPSession(page)
  await page.goto(`${server.resolvedUrls?.local[0]}page.html`)
  // The third button belongs to the last photo, so the whole chat is there before the processor is
  // slowed down.
  await page.getByRole('button').nth(2).waitFor()
  await page.waitForTimeout(1500)
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })

  const openings: Opening[] = []
  for (let round = 0; round < 5; round++) openings.push(await openPhoto(page, devTools))
  // The worst round counts, so a single empty frame in any of the five misses the limit.
  report('frames of the open viewer without its photo', Math.max(...openings.map(({ empty }) => empty)), 0)
  report('from the tap to the photo, ms', median(openings.map(({ ms }) => ms)), 100)

  await page.getByRole('button').first().tap()
  await page.getByRole('dialog').waitFor()
  await page.waitForTimeout(500)
  const late: number[] = []
  for (let round = 0; round < 3; round++) late.push(await lateFrames(page, devTools))
  report('frames of 100 that come late while a thumb moves the photos', median(late), 5)
} finally {
  await browser.close()
  await server.close()
  await rm(outDir, { recursive: true })
}

/**
 * `ms` runs from the click to the first frame with the photo, `empty` counts the frames from the
 * viewer's first to that one.
 */
interface Opening {
  ms: number
  empty: number
}

/** Films the tap on a photo, frame by frame; the viewer is black where the page is white. */
async function openPhoto(page: Page, devTools: CDPSession): Promise<Opening> {
  // Reduced motion holds for the filming and is lifted again below, so that `lateFrames` runs
  // without it.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  const film: { at: number; data: string }[] = []
  const shoot = ({
    data,
    metadata,
    sessionId,
  }: {
    data: string
    metadata: { timestamp?: number }
    sessionId: number
  }) => {
    // The timestamp is in seconds since the epoch; times 1000 it can be compared with the
    // `Date.now()` of the click.
    film.push({ at: metadata.timestamp! * 1000, data })
    // Chromium holds further frames back until the earlier ones are acknowledged.
    void devTools.send('Page.screencastFrameAck', { sessionId })
  }
  devTools.on('Page.screencastFrame', shoot)
  await devTools.send('Page.startScreencast', { format: 'jpeg', maxWidth: 195, maxHeight: 422 })
  // Not awaited yet, since the click that resolves it is still to come. Listening in the capture
  // phase takes the time before the page's own handlers on the elements run.
  const tapped = page.evaluate(
    () =>
      new Promise<number>((resolve) =>
        addEventListener('click', () => resolve(Date.now()), { capture: true, once: true }),
      ),
  )
  await page.getByRole('button').first().tap()
  const start = await tapped
  await page.waitForTimeout(500)
  await devTools.send('Page.stopScreencast')
  devTools.off('Page.screencastFrame', shoot)

  const scenes = (await page.evaluate(`look(${JSON.stringify(film.map(({ data }) => data))})`)) as Scene[]
  // If the viewer first appears in frame 3 and the photo in frame 5, two frames were empty; if
  // both come in the same frame, none was.
  const opened = scenes.findIndex(({ viewer }) => viewer)
  const shown = scenes.findIndex(({ viewer, photo }) => viewer && photo)
  if (shown < 0) throw new Error('The viewer never showed the photo.')
  // Closes the viewer, so that the next round can tap the photo in the chat again.
  await page.keyboard.press('Escape')
  await page.emulateMedia({ reducedMotion: null })
  await page.waitForTimeout(300)
  return { ms: film[shown]!.at - start, empty: shown - opened }
}

/** Turns pages, enlarges, moves about, lets go and pulls down, and asks the compositor how it kept up. */
async function lateFrames(page: Page, devTools: CDPSession) {
  await browser.startTracing(page, { categories: ['cc', 'benchmark'] })
  await drag(devTools, [[-110, 0, 100, 0]], 250)
  await page.waitForTimeout(350)
  await drag(devTools, [[110, 0, -100, 0]], 250)
  await page.waitForTimeout(350)
  // Two fingers, each from its first pair to its second: they start 60 px apart and end 300 px
  // apart, which is five times as far.
  const pinch = [
    [-30, 0, -120, -90],
    [30, 0, 120, 90],
  ]
  await drag(devTools, pinch, 500)
  await page.waitForTimeout(300)
  await drag(devTools, [[60, 0, -100, 90]], 250)
  await page.waitForTimeout(900)
  // The same ways with start and end exchanged, so the fingers close again.
  await drag(
    devTools,
    pinch.map(([x = 0, y = 0, toX = 0, toY = 0]) => [toX, toY, x, y]),
    300,
  )
  await page.waitForTimeout(300)
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: FrameEvent[]
  }
  // Events with another name or without a state add nothing to the list.
  const states = traceEvents.flatMap(({ name, args }) =>
    name === 'PipelineReporter' ? (args?.frame_reporter?.state ?? []) : [],
  )
  // Chromium has more than one state that begins like this, for frames presented in full or in
  // part. States that are neither presented nor dropped stay out of the share: 114 shown and 6
  // dropped give 5.
  const shown = states.filter((state) => state.startsWith('STATE_PRESENTED')).length
  const dropped = states.filter((state) => state === 'STATE_DROPPED').length
  return (100 * dropped) / (shown + dropped)
}

interface FrameEvent {
  name: string
  args?: { frame_reporter?: { state: string } }
}

/** Moves fingers from (x, y) to (x, y), counted from the middle of the screen, at 60 steps a second. */
async function drag(devTools: CDPSession, ways: number[][], ms: number) {
  // `part` runs from 0 to 1 along the way. Halfway from -110 to 100 a finger is at -5, which is x
  // 190 on the screen.
  const touch = (type: 'touchStart' | 'touchMove', part: number) =>
    devTools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: ways.map(([x = 0, y = 0, toX = 0, toY = 0], id) => ({
        x: middle! + x + (toX - x) * part,
        y: centre! + y + (toY - y) * part,
        id,
      })),
    })
  await touch('touchStart', 0)
  const start = performance.now()
  for (let part = 0; part < 1; ) {
    await new Promise((resolve) => setTimeout(resolve, 14))
    // Progress follows the clock and not the number of steps, so a slow machine sends fewer moves
    // but takes the same time. The cap at 1 makes the last move land exactly on the goal.
    part = Math.min(1, (performance.now() - start) / ms)
    await touch('touchMove', part)
  }
  await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/**
 * Sorts a copy. With an even count it takes the upper of the two in the middle: 3 for 1, 2, 3, 4.
 */
function median(values: readonly number[]) {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[sorted.length >> 1]!
}

function report(what: string, value: number, allowed: number) {
  const verdict = value <= allowed ? 'ok' : 'MISSED'
  // Setting the code instead of exiting lets the cleanup in `finally` still run.
  if (value > allowed) process.exitCode = 1
  console.log(`${what}: ${value.toFixed(1)} (at most ${allowed}) ${verdict}`)
}
