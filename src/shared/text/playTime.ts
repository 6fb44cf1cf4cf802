import { formatClock, meetingClockText } from './clockText.ts'

const wholeSeconds = (ms: number) => (Number.isFinite(ms) ? Math.max(0, Math.round(ms / 1000) * 1000) : 0)

/** How long a sound lasts, or how far it has played: "62:05". */
export const formatPlayTime = (ms: number) => formatClock(wholeSeconds(ms))

/** How long a video lasts: "1:02:05". */
export const formatMediaDuration = (ms: number) => meetingClockText(wholeSeconds(ms))
