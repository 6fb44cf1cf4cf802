import { bringsFiles, type SendQueueEntry } from './queuedMessages.ts'
import { sendingTimeoutMs } from './SendingTime.ts'

const timelyMs = 6 * 3_600_000

/**
 * Whether words have waited for so long that they leave only if the user still wants them to. A clock that was put right
 * meanwhile says nothing about their age.
 */
export const isOutdated = (entry: SendQueueEntry, now: number) =>
  Math.abs(now - entry.pendingSince) > timelyMs && !bringsFiles(entry)

/** Words that were written after those, before the user came back, mustn't arrive without them. */
export const hasWaitedToo = (entry: SendQueueEntry, now: number) =>
  now - entry.pendingSince > sendingTimeoutMs && !bringsFiles(entry)
