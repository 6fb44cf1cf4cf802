import { VisiblePolling } from './VisiblePolling.ts'

const firstMs = 30_000
const longestMs = 240_000

/** Asks again for what couldn't be had, ever more seldom, for it may be refused for good. The answer ends that. */
export function whileMissing(isMissing: () => boolean, ask: () => unknown) {
  let waitMs = firstMs
  const polling = new VisiblePolling(() => {
    waitMs = isMissing() ? Math.min(2 * waitMs, longestMs) : firstMs
    polling.setInterval(waitMs)
    return isMissing() && ask()
  }, firstMs)
  polling.start()
  return () => polling.stop()
}
