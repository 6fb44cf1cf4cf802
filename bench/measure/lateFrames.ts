import type { Browser, Page } from '@playwright/test'

interface FrameEvent {
  name: string
  args?: { frame_reporter?: { state: string; scroll_state?: string } }
}

/** Asks the compositor how many frames of 100 came late while something scrolled. */
export async function lateFrames(browser: Browser, page: Page, scroll: () => Promise<unknown>) {
  await browser.startTracing(page, { categories: ['cc', 'benchmark'] })
  await scroll()
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as {
    traceEvents: FrameEvent[]
  }
  const frames = traceEvents.flatMap(({ name, args }) =>
    name === 'PipelineReporter' ? (args?.frame_reporter ?? []) : [],
  )
  const states = frames.flatMap(({ state, scroll_state }) => (scroll_state === 'SCROLL_NONE' ? [] : state))
  const shown = states.filter((state) => state.startsWith('STATE_PRESENTED')).length
  const dropped = states.filter((state) => state === 'STATE_DROPPED').length
  if (!shown) throw new Error('Nothing has scrolled.')
  return (100 * dropped) / (shown + dropped)
}
