/*
 * Shows a form field that opens wheels for a day and, if wanted, a time. The outer component owns
 * no choice: it passes the value, or else the place to open at, into the sheet. The sheet keeps
 * day, hour and minute to itself while the wheels turn and tells the form through onChange only
 * when confirmed or cleared.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { formatFieldValue, parseDateTime } from '#shared/office/fieldDates.ts'
import { type Close, Opened, useOver } from '../layers/Over.tsx'
import { PickerButton } from '../sheets/PickerButton.tsx'
import { useToday } from '../useToday.ts'
import { dateTimeValue, formatDayKey, pickerDateList } from './dates.ts'
import { PickerSheet } from './PickerSheet.tsx'
import { TimeWheels } from './TimeWheels.tsx'
import { WheelColumn } from './WheelColumn.tsx'

interface Props {
  /** A day key, a date-and-time value, or the empty text. */
  value: string
  /**
   * Gets the empty text when the date is taken out.
   */
  onChange: (value: string) => void
  /** Where the wheels stand while none is chosen; otherwise at today. */
  opensAt?: string | undefined
  withTime?: boolean
  className?: string
  title?: string
  /** Stands there while none is chosen. */
  placeholder?: string
  disabled?: boolean
  /** A date may be taken out again. */
  clearable?: boolean
}

/** A date in a form, or a date and time. */
export function DatePickerSheet(props: Props) {
  const {
    value,
    onChange,
    opensAt,
    withTime = false,
    className,
    title,
    placeholder,
    disabled,
    clearable,
  } = props
  const tr = useTr()
  const wheels = useOver()
  // Serves twice, as the field's placeholder and as the sheet's title, wherever the caller gives
  // none.
  const invitation = withTime ? tr('选择日期时间') : tr('选择日期')
  return (
    <>
      <PickerButton
        icon="clock"
        text={value && formatFieldValue(withTime ? 'datetime' : 'date', value)}
        placeholder={placeholder ?? invitation}
        className={className}
        disabled={disabled}
        onClick={() => wheels.open(true)}
      />
      <Opened over={wheels}>
        {(_, close) => (
          <DateSheet
            opening={value || opensAt}
            onChange={onChange}
            withTime={withTime}
            clearable={clearable && value !== ''}
            title={title ?? invitation}
            close={close}
          />
        )}
      </Opened>
    </>
  )
}

interface SheetProps {
  opening: string | undefined
  onChange: (value: string) => void
  withTime: boolean
  /**
   * Already false for an empty value, so there is no clearing where nothing is chosen.
   */
  clearable: boolean | undefined
  title: string
  close: Close
}

function DateSheet({ opening, onChange, withTime, clearable, title, close }: SheetProps) {
  const tr = useTr()
  const today = useToday()
  const start = parseDateTime(opening)
  // Kept from the first drawing, while `today` moves on at midnight. A sheet left open overnight
  // thus still knows the day it began with.
  const [openedOn] = useState(() => new Date())
  const [day, setDay] = useState(start?.date ?? formatDayKey(openedOn))
  // Read by position: "14:30" gives 14 here and 30 below. Without a time the wheels stand at 9:00.
  const [hour, setHour] = useState(start?.time ? Number(start.time.slice(0, 2)) : 9)
  const [minute, setMinute] = useState(start?.time ? Number(start.time.slice(3, 5)) : 0)
  // The wheel finds its row by the day's key, and a missing key would give -1. Hence the value's
  // day and the opening day are handed in beside today.
  const days = pickerDateList(tr, start?.date, new Date(today), openedOn)
  return (
    <PickerSheet
      title={title}
      close={close}
      confirm={() => onChange(dateTimeValue(day, hour, minute, withTime))}
      clear={clearable ? { label: tr('清除'), onClick: () => onChange('') } : undefined}
    >
      <WheelColumn
        wide
        label={tr('选择日期')}
        items={days}
        index={days.findIndex(({ key }) => key === day)}
        onPick={(row) => setDay(days[row]!.key)}
      />
      {withTime && <TimeWheels hour={hour} minute={minute} onHour={setHour} onMinute={setMinute} />}
    </PickerSheet>
  )
}
