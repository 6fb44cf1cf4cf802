import type { BotRuntime } from '../data/live/BotRuntimes.ts'

/** A bot as one conversation sees it; nothing when it has nothing to do with it. */
export function botConversationStatus(runtime: BotRuntime, conv: string): BotRuntime | undefined {
  const { activeConv, queuedItems, state } = runtime
  const jobs = runtime.jobs.filter((job) => job.conv === conv)
  const running = jobs.filter(({ status }) => status === 'running').length
  const queuedCount = queuedItems.filter((item) => item.conv === conv).length
  if (state === 'working' && activeConv === conv) return { ...runtime, queuedCount }
  if (!running && !queuedCount) return undefined
  const here = { ...runtime, queuedCount, jobs, backgroundCount: running, backgroundLabel: '' }
  if (state !== 'working') return here
  const { activity: _, ...rest } = here
  return { ...rest, state: 'online' }
}
