import { randomBase36 } from '#platform/randomId.ts'
import { twoDigits } from '#shared/text/clockText.ts'
import type { RecorderFormat } from '../recorder/recorderFormats.ts'

export interface MeetingSegment {
  index: number
  name: string
  status: 'recording' | 'uploading' | 'uploaded' | 'failed'
  /** Held until it lies on the computer. */
  blob?: Blob | undefined
  hostPath?: string
  error?: string | undefined
}

export interface MeetingReport {
  /** Where the segments lie on the computer, in their order. */
  paths: string[]
  segmentCount: number
  totalDurationMs: number
}

export interface MeetingOwner {
  /** The folder on the computer that gets one folder for each meeting. */
  resolveDir: () => Promise<string>
  /** The signal tells that nobody waits for the answer any more. */
  upload: (file: File, dir: string, signal: AbortSignal) => Promise<{ path: string }>
  /** Settles when the report outlives the app; until then the phone keeps the meeting. */
  onComplete: (report: MeetingReport) => unknown
  onError?: (error: Error) => void
  /** Calls back each time that the computer can be reached again; the answer ends that. */
  onBack: (listener: () => void) => () => void
}

/** One meeting from its first word until all of it lies on the computer. */
export interface MeetingCapture {
  owner: MeetingOwner
  /** Under which name it is kept for a page that doesn't live to finish it. */
  keptAs: string | undefined
  stream: MediaStream | undefined
  format: RecorderFormat
  dir: string
  startedAt: number
  segmentSince: number
  segments: readonly MeetingSegment[]
  /** The segment that is still being written. */
  open: number | undefined
  isCancelled: boolean
  isFinishing: boolean
  /** The length, once nothing is added any more. */
  totalMs: number | undefined
  endSound: () => void
  release: () => void
  /** Ends the uploads. */
  stop: AbortController
  /** Lets other windows find what is kept of it. */
  unmark: () => void
}

export const restingCapture = (
  owner: MeetingOwner,
  keptAs: string | undefined,
  format: RecorderFormat,
  dir: string,
): MeetingCapture => ({
  owner,
  keptAs,
  stream: undefined,
  format,
  dir,
  startedAt: 0,
  segmentSince: 0,
  segments: [],
  open: undefined,
  isCancelled: false,
  isFinishing: false,
  totalMs: undefined,
  endSound: () => {},
  release: () => {},
  stop: new AbortController(),
  unmark: () => {},
})

export const segmentName = (index: number, { extension }: RecorderFormat) =>
  `段${twoDigits(index)}.${extension}`

/** "会议记录-20270301-093000-k3" */
export function meetingRecordName(now: Date, suffix = randomBase36(2)) {
  const day = `${now.getFullYear()}${twoDigits(now.getMonth() + 1)}${twoDigits(now.getDate())}`
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join('')
  return `会议记录-${day}-${time}-${suffix}`
}
