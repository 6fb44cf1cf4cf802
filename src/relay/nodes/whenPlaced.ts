import { type Clock, systemClock } from '#platform/clock.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import type { MultiNodeController } from '../multiNodeController.ts'

/** A region that can't be reached holds nobody up for longer. */
const patienceMs = 5000

type Regions = Pick<MultiNodeController, 'changes' | 'nodeOf' | 'regions'>

/** Whether a computer is in no list while a region still owes its own: nobody knows yet where to reach it. */
export const isUnplaced = (ctl: Regions, device: string) =>
  !isCloudHostId(device) &&
  ctl.nodeOf(device) === undefined &&
  ctl.regions().some(({ conn, hostsSeen }) => conn && !hostsSeen)

/** Settles as soon as that has changed, or it takes too long. */
export function whenPlaced(ctl: Regions, device: string, clock: Clock = systemClock) {
  return new Promise<void>((resolve) => {
    const end = () => {
      unfollow()
      stopWaiting()
      resolve()
    }
    const unfollow = ctl.changes.subscribe(() => isUnplaced(ctl, device) || end())
    const stopWaiting = clock.after(patienceMs, end)
  })
}
