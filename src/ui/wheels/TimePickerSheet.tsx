/*
 * Shows a time of day as a button and lets it be changed on two wheels in a sheet. TimeSheet
 * copies the value into an hour and a minute of its own, the wheels turn those, and only
 * confirming hands them to onChange as HH:MM. Closing in another way leaves the form's value as it
 * was.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { type Close, Opened, useOver } from '../layers/Over.tsx'
import { PickerButton } from '../sheets/PickerButton.tsx'
import { formatTime } from './dates.ts'
import { PickerSheet } from './PickerSheet.tsx'
import { TimeWheels } from './TimeWheels.tsx'

interface Props {
  /** HH:MM, or the empty text. */
  value: string
  onChange: (value: string) => void
}

/** A time of day in a form. */
export function TimePickerSheet({ value, onChange }: Props) {
  const tr = useTr()
  const wheels = useOver()
  return (
    <>
      <PickerButton
        icon="clock"
        text={value}
        placeholder={tr('选择时间')}
        onClick={() => wheels.open(true)}
      />
      <Opened over={wheels}>
        {(_, close) => <TimeSheet value={value} onChange={onChange} close={close} />}
      </Opened>
    </>
  )
}

function TimeSheet({ value, onChange, close }: Props & { close: Close }) {
  const tr = useTr()
  // An empty value gives 0 for both, so the wheels open at 00:00; "09:30" gives 9 and 30.
  const [hour, setHour] = useState(Number(value.slice(0, 2)) || 0)
  const [minute, setMinute] = useState(Number(value.slice(3, 5)) || 0)
  return (
    <PickerSheet title={tr('选择时间')} close={close} confirm={() => onChange(formatTime(hour, minute))}>
      <TimeWheels hour={hour} minute={minute} onHour={setHour} onMinute={setMinute} />
    </PickerSheet>
  )
}
