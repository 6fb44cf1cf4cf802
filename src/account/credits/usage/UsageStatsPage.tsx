/*
 * Joins the usage hook to the page and asks for daily figures. A report that goes day by day is
 * preferred; until there is one, the overview stands in.
 */
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { UsagePage } from './UsagePage.tsx'
import { useUsageFigures } from './useUsageFigures.ts'

/** The usage of whoever is signed in. */
export function UsageStatsPage({ ctl, onBack }: { ctl: MultiNodeController; onBack: () => void }) {
  const { overview, details, status, isReading, refresh } = useUsageFigures(ctl, { daily: true })
  const reading = { stats: details ?? overview, status, isReading }
  return <UsagePage {...reading} onRefresh={refresh} onBack={onBack} />
}
