const [chinaMs, hourMs, minuteMs] = [8 * 3_600_000, 3_600_000, 60_000]

/** A working day goes from four in the morning to four in the morning, in China's time. */
export const workingDayOf = (time: number) => new Date(time + chinaMs - 4 * hourMs).toISOString().slice(0, 10)

const midnightOf = (day: string) => Date.parse(`${day}T00:00:00Z`)

/** Minutes since the day's midnight; after the next midnight they go on. */
export const minuteOf = (day: string, time: number) =>
  Math.floor((time + chinaMs - midnightOf(day)) / minuteMs)

export const momentOf = (day: string, minute: number) => midnightOf(day) - chinaMs + minute * minuteMs

export const dayAfter = (day: string, days = 1) =>
  new Date(midnightOf(day) + days * 24 * hourMs).toISOString().slice(0, 10)

/** 0 is Sunday. */
export const weekdayOf = (day: string) => new Date(midnightOf(day)).getUTCDay()

/** The minute of "09:00"; what lies before four belongs to the end of the day. */
export function clockMinute(text: string) {
  const [hours = 0, minutes = 0] = text.split(':').map(Number)
  return (hours < 4 ? hours + 24 : hours) * 60 + minutes
}
