import { useTr } from '#i18n/locale.ts'
import { formatBeijingMinute } from '#shared/beijingTime.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import type { NextDayGraceApplied } from './schedule.ts'

/** Why somebody may come later today. It names the calendar day on which they left. */
export function AppliedGraceNote({ applied }: { applied: NextDayGraceApplied | undefined }) {
  const tr = useTr()
  if (!applied) return null
  const [day, time] = formatBeijingMinute(applied.previousOutAt).split(' ')
  const text = tr('已应用次日宽限：{day} 下班 {time}（命中 {threshold} 档），本日迟到线为 {arrival}。')
  return (
    <p>
      {fillPlaceholders(text, { day, time, threshold: applied.checkoutAt, arrival: applied.latestArrival })}
    </p>
  )
}
