import { formatByteSize } from '#drive/files/byteSize.ts'
import { driveUsageFor } from '#drive/files/DriveUsage.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Skeleton } from '#ui/kit/Skeleton.tsx'
import { useStore } from '#ui/useStore.ts'

/** How much of the user's drive is used, and how much there is. */
export function DriveUsageText({ ctl }: { ctl: MultiNodeController }) {
  const { quota } = useStore(useController(ctl, driveUsageFor))
  if (!quota) return <Skeleton width={72} height={12} />
  return `${formatByteSize(quota.used)} / ${formatByteSize(quota.limit)}`
}
