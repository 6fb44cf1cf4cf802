// What a first visit loads until the sign-in form stands there, compressed. In English that is most, for the texts come
// on their own.
import { readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from '@playwright/test'
import { startSandbox } from '../sandbox/server.ts'
import { chromiumPath } from './chromium.ts'

/**
 * In units of 1000 bytes, each file compressed by itself.
 */
const limits = { js: 150, css: 25 }
const mostFiles = 15

const sandbox = await startSandbox({ app: 'dist' })
const browser = await chromium.launch({ executablePath: chromiumPath() })
const page = await browser.newPage({ locale: 'en-US' })
// Runs before the page's own scripts, so the observer is there before the form can appear. It
// marks the first form only and then stops.
await page.addInitScript(() => {
  const watch = new MutationObserver(() => {
    if (!document.querySelector('form')) return
    performance.mark('form')
    watch.disconnect()
  })
  watch.observe(document, { childList: true, subtree: true })
})
await page.goto(sandbox.url)
await page.waitForFunction(() => performance.getEntriesByName('form').length > 0)
/**
 * Only what was requested before the mark counts; later loading is left out even if it began right
 * after.
 */
const urls = await page.evaluate(() => {
  const { startTime: stands } = performance.getEntriesByName('form')[0]!
  return performance
    .getEntriesByType('resource')
    .filter(({ name, startTime }) => startTime < stands && name.includes('/assets/'))
    .map(({ name }) => name)
})
await browser.close()
await sandbox.close()

/**
 * A file that was requested twice counts once.
 */
const files = [...new Set(urls.map((url) => basename(new URL(url).pathname)))]
let over = files.length > mostFiles
for (const kind of ['js', 'css'] as const) {
  const own = files.filter((file) => file.endsWith(`.${kind}`))
  const kB =
    own.reduce((sum, file) => sum + gzipSync(readFileSync(join('dist/assets', file))).length, 0) / 1000
  // No file at all also fails, since 0 kB would otherwise pass if the assets were not found. Once
  // set, `over` stays set, and both kinds are still printed.
  over ||= own.length === 0 || kB > limits[kind]
  console.log(`${kind.toUpperCase()} ${kB.toFixed(1)} kB gzip of ${limits[kind]} kB, ${own.length} files`)
}
if (over) process.exitCode = 1
