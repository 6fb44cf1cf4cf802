import type { LiveRun } from './liveRun.ts'

export interface LiveRunViewProps {
  /** A whole run, or one with a single block of it. */
  live: LiveRun
  /** The turn is in progress and this view shows its end. */
  running: boolean
  /** Messages that the list draws from the stored history. */
  renderedMessageIds: ReadonlySet<string>
}

/** What a turn has produced so far. */
export function LiveRunView({ live }: LiveRunViewProps) {
  return <div data-blocks={live.blocks.length} />
}
