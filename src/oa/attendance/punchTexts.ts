/*
 * Turns punch times into Beijing time for tables and joins a value of the day's two punches into
 * one text.
 */
import { formatBeijingMinute } from '#shared/beijingTime.ts'
import type { Translate } from '#shared/text/translate.ts'

interface Punch {
  at: number
}

export function attendanceCsvTime(time: number): string {
  // One unusable time stops the whole table instead of leaving a wrong cell.
  if (!Number.isFinite(time)) throw new RangeError('Invalid attendance CSV timestamp')
  return formatBeijingMinute(time)
}

export const punchTimeText = (punch: Punch | null | undefined) => (punch ? attendanceCsvTime(punch.at) : '')

/** Something about the two punches of a day; with both there, each is named. */
export function inOutText<P extends Punch, Value extends string | number>(
  day: { in?: P | null; out?: P | null },
  translate: Translate,
  pick: (punch: P) => Value | undefined,
): Value | string {
  const labelled = [
    { label: '上班', punch: day.in },
    { label: '下班', punch: day.out },
  ].flatMap(({ label, punch }) => {
    const value = punch ? pick(punch) : undefined
    // Only undefined and empty text are dropped, so a latitude of 0 stays.
    return value === undefined || value === '' ? [] : { label, value }
  })
  const [only] = labelled
  // A single value is returned bare, with its type kept, so a number stays a number.
  if (only && labelled.length === 1) return only.value
  return labelled.map(({ label, value }) => `${translate(label)}:${value}`).join('；')
}
