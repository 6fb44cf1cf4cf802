import type { Browser, Page } from '@playwright/test'

interface FrameEvent {
  name: string
  args?: { frame_reporter?: { state: string } }
}

/** Asks the compositor how many frames of 100 came late while something moved. */
export async function lateFrames(browser: Browser, page: Page, move: () => Promise<unknown>) {
  await browser.startTracing(page, { categories: ['cc', 'benchmark'] })
  await move()
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: FrameEvent[]
  }
  const states = traceEvents.flatMap(({ name, args }) =>
    name === 'PipelineReporter' ? (args?.frame_reporter?.state ?? []) : [],
  )
  const shown = states.filter((state) => state.startsWith('STATE_PRESENTED')).length
  const dropped = states.filter((state) => state === 'STATE_DROPPED').length
  return (100 * dropped) / (shown + dropped)
}
