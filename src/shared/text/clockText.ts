export const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The time of day on the phone's clock: "09:05". */
export const timeOfDay = (date: Date) => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

/** How far a recording or a call has got, in minutes and seconds: "75:04". */
export function formatClock(ms: number) {
  const seconds = Math.max(0, Math.floor(ms / 1000))
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`
}

/** How far something has got, with minutes of two digits at least: "05:04". */
export function elapsedClockLabel(seconds: number) {
  const whole = Math.max(0, Math.floor(seconds))
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}`
}

/** How far something has got that lasts for hours: "1:15:04". */
export function meetingClockText(ms: number) {
  const minutes = Math.max(0, Math.floor(ms / 60_000))
  if (minutes < 60) return formatClock(ms)
  return `${Math.floor(minutes / 60)}:${twoDigits(minutes % 60)}:${twoDigits(Math.floor(ms / 1000) % 60)}`
}
