/*
 * Shows a field or a filter that opens wheels for a year and a month. The sheet splits the value
 * into two numbers, lets the wheels change them and joins them again when confirmed; until then
 * the caller hears nothing. Any month is told as the empty text.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { type Close, Opened, useOver } from '../layers/Over.tsx'
import { PickerButton } from '../sheets/PickerButton.tsx'
import { monthValue } from './dates.ts'
import { PickerSheet } from './PickerSheet.tsx'
import { WheelColumn } from './WheelColumn.tsx'

interface Props {
  /** YYYY-MM, or the empty text for any month. */
  value: string
  onChange: (value: string) => void
  className?: string
  title?: string
  /** Stands there for any month, beside words that open a choice too; else it looks like a form's field. */
  filter?: string
  /** There has to be one. */
  required?: boolean
}

/** A month in a form, or none. */
export function MonthPickerSheet({ value, onChange, className, title, filter, required = false }: Props) {
  const tr = useTr()
  const wheels = useOver()
  return (
    <>
      <PickerButton
        icon={filter ? 'chevronDown' : 'clock'}
        text={value}
        placeholder={filter ?? tr('选择月份')}
        className={className}
        onClick={() => wheels.open(true)}
      />
      <Opened over={wheels}>
        {(_, close) => (
          <MonthSheet
            value={value}
            onChange={onChange}
            title={title ?? tr('选择月份')}
            required={required}
            close={close}
          />
        )}
      </Opened>
    </>
  )
}

/**
 * Counted from 0, so a row's index is the month itself and the wheel can set it directly; only the
 * label adds 1.
 */
const months = Array.from({ length: 12 }, (_, month) => month)

/** Five years before and after this one, and the value's own. */
const yearsAround = (current: number, chosen: number) =>
  [...new Set([...Array.from({ length: 11 }, (_, step) => current - 5 + step), chosen])].sort((a, b) => a - b)

interface SheetProps {
  value: string
  onChange: (value: string) => void
  title: string
  /**
   * Takes away the button for any month, so the sheet can't answer with the empty text.
   */
  required: boolean
  close: Close
}

function MonthSheet({ value, onChange, title, required, close }: SheetProps) {
  const tr = useTr()
  // Kept while the sheet is open, so the list of years can't shift under the wheel at the turn of
  // a year.
  const [today] = useState(() => new Date())
  // An empty value gives 0 here, which falls through to the present year.
  const start = Number(value.slice(0, 4)) || today.getFullYear()
  const [year, setYear] = useState(start)
  // The fallback is counted from 1 like the value's own month, and 1 is taken off either: "03"
  // becomes 2, an empty value in January (0 + 1) - 1 = 0.
  const [month, setMonth] = useState((Number(value.slice(5, 7)) || today.getMonth() + 1) - 1)
  // Built from the year at opening, not from the one the wheel stands at, so rows stay put while
  // it turns. In 2030 it holds 2025 to 2035; a value from 2012 adds a twelfth row at the top,
  // while one from 2031 is there already and isn't doubled.
  const years = yearsAround(today.getFullYear(), start)
  return (
    <PickerSheet
      title={title}
      close={close}
      confirm={() => onChange(monthValue(year, month))}
      clear={required ? undefined : { label: tr('不限'), onClick: () => onChange('') }}
    >
      <WheelColumn
        wide
        label={tr('选择年份')}
        items={years.map((item) => ({ key: String(item), label: `${item}${tr('年')}` }))}
        index={years.indexOf(year)}
        onPick={(row) => setYear(years[row]!)}
      />
      <WheelColumn
        label={tr('选择月份')}
        items={months.map((item) => ({ key: String(item), label: tr(`${item + 1}月`) }))}
        index={month}
        onPick={setMonth}
      />
    </PickerSheet>
  )
}
