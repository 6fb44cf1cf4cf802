import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { UsagePage } from './UsagePage.tsx'
import { useUsageFigures } from './useUsageFigures.ts'

/** The usage of whoever is signed in. */
export function UsageStatsPage({ ctl, onBack }: { ctl: MultiNodeController; onBack: () => void }) {
  const { overview, details, status, refresh } = useUsageFigures(ctl, { daily: true })
  return <UsagePage stats={details ?? overview} status={status} onRefresh={refresh} onBack={onBack} />
}
