/*
 * Sums up the workbench hub in one value for a list row, following the hub's store through the
 * controller.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { workbenchHubFor } from '#workbench/hub/WorkbenchHub.ts'

/** How much is under way in the workbenches of all groups, or how many there are. */
export function WorkbenchFigures({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const summary = useStore(useController(ctl, workbenchHubFor), (view) => view.summary)
  // No summary yet and no groups look alike: a plain label instead of zeros.
  if (!summary || summary.groupCount === 0) return tr('所有群工作台')
  const { groupCount: groups, runningCount, spaceCount: spaces } = summary
  // Running work wins over the totals: 3 running gives a tag "3 运行中", while none running in 2
  // groups with 5 spaces gives "2 群 · 5 空间".
  if (runningCount > 0) return <Tag tone="ai">{fillPlaceholders(tr('{n} 运行中'), { n: runningCount })}</Tag>
  return fillPlaceholders(tr('{groups} 群 · {spaces} 空间'), { groups, spaces })
}
