import { useTr } from '#i18n/locale.ts'
import type { NextDayGrace } from '../rules/nextDayGrace.ts'

/** Who may come later after a late evening, in one line. */
export function NextDayGraceSummary({ value }: { value: NextDayGrace }) {
  const tr = useTr()
  if (!value.enabled) return null
  const tiers = value.tiers.map(({ checkoutAt, latestArrival }) => `${checkoutAt} → ${latestArrival}`)
  const policy = tr(value.restDayPolicy === 'next_workday' ? '顺延至下一工作日' : '休息日不顺延')
  return (
    <span>
      {tr('加班次日宽限')}: {[...tiers, policy].join(' · ')}
    </span>
  )
}
