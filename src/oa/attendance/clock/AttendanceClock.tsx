import { useNow } from '#ui/useNow.ts'
import { chinaClockFormat } from '../rules/receipt.ts'
import styles from './clock.module.css'

const phoneClockFormat = new Intl.DateTimeFormat('en-GB', {
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
  hourCycle: 'h23',
})

/** The time by which the relay judges: China's, and on older ones the phone's own. */
export function AttendanceClock({ modern }: { modern: boolean }) {
  const now = useNow(1000)
  const time = (modern ? chinaClockFormat : phoneClockFormat).format(now)
  return (
    <div className={styles.time}>
      {time.slice(0, 5)}
      <small aria-hidden="true">{time.slice(6)}</small>
    </div>
  )
}
