/*
 * Draws one bar for each day as SVG, scaled against the largest credit figure among the days
 * given. Up to seven bars count as a week and carry a figure and a weekday each; more of them get
 * narrow bars, a level line for the maximum and a day number under every seventh. Days without a
 * figure keep their place but have no bar, and the accessible label leaves them out.
 */
import { useTr } from '#i18n/locale.ts'
import styles from './UsageChart.module.css'
import { useUsageFormat } from './usageFormat.ts'
import type { UsageBar } from './usageView.ts'

/**
 * The baseline of the bars. In SVG y grows downwards, so the tallest bar starts at 96 - 76 = 20,
 * which leaves room for a figure above it.
 */
const base = 96
const tallest = 76
const smallest = 4
const tickLine = base + 16
/** So many days have room for a figure each. */
const aWeek = 7

/** The credits of each day of a week or month; today stands out. */
export function UsageChart({ bars }: { bars: readonly UsageBar[] }) {
  const tr = useTr()
  const format = useUsageFormat()
  // Without the default of 0, one day that has no figure would make the maximum NaN. An empty list
  // gives -Infinity, which the checks for most > 0 turn away.
  const most = Math.max(...bars.map(({ credits = 0 }) => credits))
  const isWeek = bars.length <= aWeek
  const width = isWeek ? 24 : 7
  // With a maximum of 10, a day of 5 gets a height of 38, and a day of 0.1 is raised from 0.76 to
  // 4 so that it can still be seen.
  const heightOf = (credits: number) => (most > 0 ? Math.max(smallest, (credits / most) * tallest) : smallest)
  const figures = bars.flatMap(({ day, credits }) =>
    credits === undefined ? [] : [`${format.date(day)} ${format.number(credits)}`],
  )
  return (
    <svg
      className={styles.chart}
      role="img"
      aria-label={`${tr('每日明细')} (${tr('积分')}): ${figures.join(', ')}`}
    >
      {!isWeek && most > 0 && (
        <>
          <line className={styles.level} x1="0" x2="100%" y1={base - tallest} y2={base - tallest} />
          <text x="100%" y={base - tallest - 4} textAnchor="end">
            {format.shortNumber(most)}
          </text>
        </>
      )}
      {bars.map(({ day, credits, isToday }, at) => {
        const height = credits === undefined ? 0 : heightOf(credits)
        const hasTick = isWeek || at % aWeek === 0
        return (
          <svg
            key={day}
            aria-hidden="true"
            x={`${(at / bars.length) * 100}%`}
            width={`${100 / bars.length}%`}
            overflow="visible"
            className={isToday ? styles.today : undefined}
          >
            {credits !== undefined && (
              <g transform={`translate(${-width / 2})`}>
                <rect
                  className={credits > 0 ? styles.bar : styles.none}
                  x="50%"
                  y={base - height}
                  width={width}
                  height={height}
                  rx={Math.min(6, width / 2, height / 2)}
                />
              </g>
            )}
            {isWeek && credits !== undefined && (
              <text x="50%" y={base - height - 5} textAnchor="middle">
                {format.shortNumber(credits)}
              </text>
            )}
            {hasTick && (
              <text x={isWeek ? '50%' : '0'} y={tickLine} textAnchor={isWeek ? 'middle' : 'start'}>
                {isWeek ? format.weekday(day) : format.dayOfMonth(day)}
              </text>
            )}
          </svg>
        )
      })}
    </svg>
  )
}
