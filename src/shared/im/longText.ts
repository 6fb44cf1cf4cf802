/** A chat message with more code points than this is sent as a text file; a code message may not have more. */
export const longTextThreshold = 20_000

/** The file that carries an over-long message, named after the local minute when a time is given. */
export function longTextFileName(time?: number | Date): string {
  if (time === undefined) return '长文本.txt'
  const date = new Date(time)
  const pad = (part: number, length = 2) => String(part).padStart(length, '0')
  const day = pad(date.getFullYear(), 4) + pad(date.getMonth() + 1) + pad(date.getDate())
  return `长文本-${day}-${pad(date.getHours())}${pad(date.getMinutes())}.txt`
}
