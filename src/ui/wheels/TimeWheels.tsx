/*
 * Puts an hour and a minute column side by side and keeps no state. A row's index is the number
 * itself, 0 to 23 or 0 to 59, so picks reach the caller unconverted.
 */
import { useTr } from '#i18n/locale.ts'
import { hourRows, minuteRows } from './dates.ts'
import { WheelColumn } from './WheelColumn.tsx'

interface Props {
  hour: number
  minute: number
  onHour: (hour: number) => void
  onMinute: (minute: number) => void
}

/** The two columns of a time of day. */
export function TimeWheels({ hour, minute, onHour, onMinute }: Props) {
  const tr = useTr()
  return (
    <>
      <WheelColumn label={tr('选择小时')} items={hourRows} index={hour} onPick={onHour} />
      <WheelColumn label={tr('选择分钟')} items={minuteRows} index={minute} onPick={onMinute} />
    </>
  )
}
