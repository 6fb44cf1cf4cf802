import type { Clock } from '#platform/clock.ts'
import type { BrowserViewer } from './BrowserViewer.ts'
import { type BrowserViewerSnapshot, emptyPage } from './viewerRecords.ts'

const blankEveryMs = 1200
const retriesMs = [1000, 2000, 4000]

const handBack = 'hand-back'

/** Why the computer has to be asked. While there is a page, its surface asks for pictures. */
function needOf({ state, frame, error, ...view }: BrowserViewerSnapshot) {
  if (!state || view.suspended || view.completed) return undefined
  if (view.completing) return error === 'connection' ? handBack : undefined
  if (view.uncertain) return undefined
  if (error)
    return error === 'not_authorized' || error === 'connection' ? `${state.leaseId} ${error}` : undefined
  return !frame || frame.url === emptyPage ? 'page' : undefined
}

/**
 * Asks for pictures while there is no page, and three times after a failure, also of a hand-back, which the computer
 * knows by its name. The answer ends it.
 */
export function keepLooking(
  viewer: Pick<BrowserViewer, 'handBack' | 'refresh' | 'snapshot' | 'subscribe'>,
  clock: Clock,
) {
  let need: string | undefined
  let cancel = () => {}
  const wait = (attempt: number) => {
    const ms = need === 'page' ? blankEveryMs : retriesMs[attempt]
    if (ms === undefined) return
    const reason = need
    cancel = clock.after(ms, async () => {
      await (reason === handBack ? viewer.handBack() : viewer.refresh())
      if (need === reason) wait(attempt + 1)
    })
  }
  const look = () => {
    const next = needOf(viewer.snapshot())
    if (next === need) return
    need = next
    cancel()
    if (need) wait(0)
  }
  const stop = viewer.subscribe(look)
  look()
  return () => {
    stop()
    need = undefined
    cancel()
  }
}
