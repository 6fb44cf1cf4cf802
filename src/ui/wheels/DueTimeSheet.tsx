/*
 * Lets the user choose when a reminder is due, by quick chips or by wheels. Both write to one
 * moment of day, hour and minute, so a chip turns the wheels and a wheel can correct a chip.
 * Nothing leaves the sheet until one of its two buttons passes a value on and closes it.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '../kit/Button.tsx'
import { Chip } from '../kit/Chip.tsx'
import type { Close } from '../layers/Over.tsx'
import { Sheet } from '../sheets/Sheet.tsx'
import { useToday } from '../useToday.ts'
import { dateTimeValue, dayKeyIn, formatDayKey, upcomingDateList, withDay } from './dates.ts'
import { TimeWheels } from './TimeWheels.tsx'
import { WheelColumn } from './WheelColumn.tsx'
import styles from './wheels.module.css'

const hourMs = 3_600_000

interface Moment {
  day: string
  hour: number
  minute: number
}

const momentOf = (time: Date): Moment => ({
  day: formatDayKey(time),
  hour: time.getHours(),
  minute: time.getMinutes(),
})

/**
 * Added to the clock's time before it is split up, so the day follows: at 23:30 this is 0:30 of
 * the next day.
 */
const inAnHour = () => momentOf(new Date(Date.now() + hourMs))

const morningIn = (days: number): Moment => ({ day: dayKeyIn(days), hour: 9, minute: 0 })

/**
 * Reads by position and checks nothing: the day is the first ten characters, the hour stands at 11
 * and 12, the minute at 14 and 15. A value without a time would give hour and minute 0, as an
 * empty text counts as 0.
 */
const readMoment = (value: string): Moment => ({
  day: value.slice(0, 10),
  hour: Number(value.slice(11, 13)),
  minute: Number(value.slice(14, 16)),
})

interface Props {
  /** A date-and-time value, or the empty text. */
  value: string
  /** Gets the new value, or the empty text for no reminder. */
  onPick: (value: string) => void
  onClose: Close
}

/** When a to-do is due. It closes itself; Back is answered by the screen that opened it. */
export function DueTimeSheet({ value, onPick, onClose }: Props) {
  const tr = useTr()
  const [moment, setMoment] = useState(() => (value ? readMoment(value) : inAnHour()))
  // The day at opening, which stays the same when the wheels turn. It is added to the upcoming
  // days below so that a reminder already past can have its row as well.
  const [keptDay] = useState(moment.day)
  const today = useToday()
  const [openedOn] = useState(() => new Date())
  const days = withDay(upcomingDateList(tr, new Date(today), openedOn), keptDay)
  // Merges into the newest moment, so turning one wheel leaves the other two parts as they are.
  const change = (part: Partial<Moment>) => setMoment((before) => ({ ...before, ...part }))
  // Both buttons end here: the value goes out first, then the sheet closes. The empty text stands
  // for no reminder.
  const finish = (picked: string) => {
    onPick(picked)
    onClose()
  }

  return (
    <Sheet
      label={tr('到期提醒')}
      close={onClose}
      actions={
        <>
          <Button size="tall" onClick={() => finish('')}>
            {tr('不提醒')}
          </Button>
          <Button
            size="tall"
            kind="primary"
            onClick={() => finish(dateTimeValue(moment.day, moment.hour, moment.minute, true))}
          >
            {tr('确定')}
          </Button>
        </>
      }
    >
      <div className={styles.quick}>
        <Chip onClick={() => setMoment(inAnHour())}>{tr('1 小时后')}</Chip>
        <Chip onClick={() => setMoment(morningIn(1))}>{tr('明天 9:00')}</Chip>
        <Chip onClick={() => setMoment(morningIn(7))}>{tr('下周同一天 9:00')}</Chip>
      </div>
      <div className={styles.wheels}>
        <WheelColumn
          wide
          label={tr('选择日期')}
          items={days}
          index={days.findIndex(({ key }) => key === moment.day)}
          onPick={(row) => change({ day: days[row]!.key })}
        />
        <TimeWheels
          hour={moment.hour}
          minute={moment.minute}
          onHour={(hour) => change({ hour })}
          onMinute={(minute) => change({ minute })}
        />
      </div>
    </Sheet>
  )
}
