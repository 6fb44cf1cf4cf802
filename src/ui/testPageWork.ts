import { cdp } from 'vitest/browser'

/** How many milliseconds the page has worked so far. Waiting for a busy machine doesn't count. */
export async function pageWorkTime() {
  const page = cdp()
  await page.send('Performance.enable', { timeDomain: 'threadTicks' })
  const { metrics } = await page.send('Performance.getMetrics')
  return 1000 * metrics.find(({ name }) => name === 'TaskDuration')!.value
}
