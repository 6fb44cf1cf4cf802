/*
 * Builds the picker's page into a temporary folder, serves it with Vite's preview server and
 * drives it in Chromium. The page paints the thumbnails itself; they come back here as base64 and
 * are served from memory, so `thumbnails` has to be filled before the picker opens. Photos are
 * prepared at full speed, and the processor is slowed down afterwards for the scrolling and the
 * count of missing pictures. Each result goes to `report` with the most that it may be.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Page } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build, type InlineConfig, type Plugin, preview } from 'vite'
import { chromiumPath } from '../scripts/chromium.ts'
import { lateFrames } from './measure/lateFrames.ts'
import { median } from './measure/median.ts'
import { report } from './measure/report.ts'
import { swipe } from './measure/swipe.ts'

/** Picking among 10,000 photos and making one ready to be sent, on a phone four times as slow as this machine. */

const slowdown = 4
const thumbnails: Buffer[] = []

/** Each item has an address of its own, so that each thumbnail is fetched and decoded. */
const thumbnailServer: Plugin = {
  name: 'thumbnails',
  configurePreviewServer: (server) => {
    server.middlewares.use('/thumbnail', (request, response) => {
      // The middleware sees the address without its mount: `/thumbnail/57` arrives as `/57`, and
      // with 40 thumbnails that item gets number 17.
      response.setHeader('content-type', 'image/jpeg')
      response.end(thumbnails[Number(request.url?.slice(1)) % thumbnails.length])
    })
  },
}

const root = join(import.meta.dirname, 'picker')
const outDir = await mkdtemp(join(tmpdir(), 'picker-'))
const options = {
  configFile: false,
  root,
  logLevel: 'warn',
  plugins: [react({ compiler: true }), thumbnailServer],
  build: {
    outDir,
    emptyOutDir: true,
    target: 'esnext',
    rolldownOptions: { input: join(root, 'page.html') },
  },
} satisfies InlineConfig
await build(options)
/**
 * Port 0 lets the system choose a free port, which is why the address is read from `resolvedUrls`
 * later.
 */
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
  // The function stands on the window only once the page's module has run to its end.
  await page.waitForFunction('window.paintThumbnails')
  thumbnails.push(...(await paintThumbnails(page)))

  for (const side of [1568, 2560]) {
    const runs: { ms: number; blockedMs: number }[] = []
    for (let run = 0; run < 4; run++) {
      runs.push((await page.evaluate(`preparePhoto(${side})`)) as (typeof runs)[0])
    }
    // The first one starts the helper and warms it up.
    const [first, ...later] = runs
    // The slowest of the three later runs counts here, while the blocked time below takes in the
    // first run as well.
    report(`a photo of 12 megapixels ready at ${side} px, ms`, Math.max(...later.map(({ ms }) => ms)), 1000)
    report('the same, but the first one', first!.ms, 1000)
    report('the page blocked meanwhile, ms', Math.max(...runs.map(({ blockedMs }) => blockedMs)), 50)
  }

  await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  // Playwright's locators would make the list scroll on the main thread.
  await page.evaluate('void openPicker()')
  await page.waitForTimeout(3000)
  // The median of five rounds, so that one disturbed round doesn't decide the result.
  const lateWhile = async (times: number, ms: number) => {
    const rounds: number[] = []
    for (let round = 0; round < 5; round++)
      rounds.push(await lateFrames(browser, page, () => swipe(devTools, times, ms)))
    return median(rounds)
  }
  report('frames of 100 that come late while a thumb scrolls', await lateWhile(4, 400), 5)
  report('frames of 100 that come late while the photos fly past', await lateWhile(8, 60), 5)
  await page.waitForTimeout(2000)
  const empty = await page.evaluate(() => {
    // An image without an address counts as complete too, hence the test of `src`. With 24 photos
    // to select and 22 complete pictures, 2 are reported.
    const pictures = [...document.images].filter(({ src, complete }) => src && complete)
    return document.querySelectorAll('[aria-label="选择"]').length - pictures.length
  })
  report('photos without a picture two seconds later', empty, 0)
} finally {
  await browser.close()
  await server.close()
  await rm(outDir, { recursive: true })
}

async function paintThumbnails(page: Page) {
  const painted = (await page.evaluate('paintThumbnails()')) as string[]
  return painted.map((data) => Buffer.from(data, 'base64'))
}
