import type { Browser, Page } from '@playwright/test'

interface FrameReport {
  state: string
  scroll_state?: string
  frame_sequence: number
  layer_tree_host_id: number
}

interface FrameEvent {
  name: string
  args?: { frame_reporter?: FrameReport }
}

/** Asks the compositor how many frames of 100 were never shown while something scrolled, or the page itself moved it. */
export async function lateFrames(
  browser: Browser,
  page: Page,
  move: () => Promise<unknown>,
  mover: 'browser' | 'page' = 'browser',
) {
  await browser.startTracing(page, { categories: ['cc', 'benchmark'] })
  await move()
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: FrameEvent[]
  }
  /** A frame has two reports when the page's own part comes later than the rest; one of them is enough. */
  const frames = new Map<string, boolean>()
  for (const { name, args } of traceEvents) {
    const report = name === 'PipelineReporter' ? args?.frame_reporter : undefined
    if (!report?.state) continue
    if (mover === 'browser' && report.scroll_state === 'SCROLL_NONE') continue
    if (report.state === 'STATE_NO_UPDATE_DESIRED') continue
    const frame = `${report.layer_tree_host_id} ${report.frame_sequence}`
    frames.set(frame, frames.get(frame) || report.state !== 'STATE_DROPPED')
  }
  if (!frames.size) throw new Error('Nothing has moved.')
  return (100 * [...frames.values()].filter((shown) => !shown).length) / frames.size
}
