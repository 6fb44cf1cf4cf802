/*
 * Reads what came back for a punch and turns it into one line for the member. `readPunchReceipt`
 * gives up on a value without a known kind, but other fields that don't fit merely become
 * undefined. `punchReceiptText` relies on that and leaves out each part that is missing. Clock
 * times are written in Asia/Shanghai, whatever zone the device is in.
 */
import { calendarTime } from '#shared/beijingTime.ts'
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'
import { formatQuantity } from '../quantities.ts'

export type PunchKind = 'in' | 'out'

/** What the relay has written down for a punch. */
interface OaPunchReceipt {
  kind: PunchKind
  /** What was asked for, when the schedule made something else of it. */
  mappedFrom?: PunchKind | undefined
  at?: number | undefined
  status?: string | undefined
  day?: string | undefined
  lateMinutes?: number | undefined
  earlyMinutes?: number | undefined
  workedHours?: number | undefined
  workedMinutes?: number | undefined
  missingIn?: boolean | undefined
}

const isKind = (value: unknown): value is PunchKind => value === 'in' || value === 'out'

/** Nothing when it doesn't even say what was recorded. */
export function readPunchReceipt(value: unknown): OaPunchReceipt | undefined {
  if (!isRecord(value) || !isKind(value.kind)) return undefined
  return {
    kind: value.kind,
    mappedFrom: isKind(value.mappedFrom) ? value.mappedFrom : undefined,
    at: calendarTime(value.at),
    status: typeof value.status === 'string' ? value.status : undefined,
    day: filledText(value.day),
    lateMinutes: finiteNumber(value.lateMinutes),
    earlyMinutes: finiteNumber(value.earlyMinutes),
    workedHours: finiteNumber(value.workedHours),
    workedMinutes: finiteNumber(value.workedMinutes),
    missingIn: value.missingIn === true,
  }
}

/** Hours, minutes and seconds in China. */
export const chinaClockFormat = new Intl.DateTimeFormat('en-GB', {
  timeZone: 'Asia/Shanghai',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
})

/**
 * Cuts the seconds off, so "09:07:00" becomes "09:07". `format` throws a RangeError on a time
 * outside the calendar, so pass one that has been through `calendarTime`.
 */
export const chinaClockMinute = (time: number) => chinaClockFormat.format(time).slice(0, 5)

export function punchReceiptText(receipt: OaPunchReceipt, tr: Translate) {
  const { at, day, earlyMinutes = 0, kind, lateMinutes = 0, mappedFrom, missingIn } = receipt
  const minutes = receipt.workedMinutes
  // Hours win when both are told; otherwise 450 minutes become 7.5. Zero minutes give 0 and not
  // undefined, so a punch without working time still reads "工时 0 小时".
  const hours = receipt.workedHours ?? (minutes === undefined ? undefined : minutes / 60)
  // Parts that don't apply are false or undefined here, and the filter drops them before the join,
  // so no stray separators appear.
  return [
    tr(kind === 'in' ? '上班打卡成功' : '下班打卡成功'),
    day,
    at !== undefined && chinaClockMinute(at),
    lateMinutes > 0 && `${tr('迟到')} ${lateMinutes} ${tr('分钟')}`,
    earlyMinutes > 0 && `${tr('早退')} ${earlyMinutes} ${tr('分钟')}`,
    hours !== undefined && `${tr('工时')} ${formatQuantity(hours)} ${tr('小时')}`,
    missingIn && tr('缺上班卡'),
    mappedFrom && tr('已按当前班次转换打卡类型'),
  ]
    .filter(Boolean)
    .join(' · ')
}
