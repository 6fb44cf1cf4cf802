/*
 * Draws a button for each day of the week around today and hands the chosen day to onDay. Days
 * after today are disabled; comparing them as text works because year, month and day come in that
 * order with leading zeros. The number shown is the end of the date, so 2026-03-05 gives 5.
 */
import { useTr } from '#i18n/locale.ts'
import { Section } from '#ui/kit/Section.tsx'
import { weekDaysOf } from '../attendanceDay.ts'
import styles from './WeekStrip.module.css'

/**
 * Matched by position with the result of weekDaysOf, so both must run in the same order.
 */
const names = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']

/** Leads to my records of a day of this week. */
export function WeekStrip({ today, onDay }: { today: string; onDay: (day: string) => void }) {
  const tr = useTr()
  return (
    <Section title={tr('本周记录')}>
      <div className={styles.week}>
        {weekDaysOf(today).map((day, at) => (
          <button
            key={day}
            type="button"
            className={styles.day}
            aria-current={day === today ? 'date' : undefined}
            disabled={day > today}
            onClick={() => onDay(day)}
          >
            <small>{tr(names[at]!)}</small>
            {Number(day.slice(8))}
          </button>
        ))}
      </div>
    </Section>
  )
}
