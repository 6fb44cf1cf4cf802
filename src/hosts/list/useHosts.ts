import { useState, useSyncExternalStore } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'

/** The controller puts its list together at each look; this one stays the same until a row is another one. */
function steadyHosts(ctl: MultiNodeController) {
  let last: readonly HostRow[] = []
  return () => {
    const { hosts } = ctl
    const same = hosts.length === last.length && hosts.every((host, at) => host === last[at])
    if (!same) last = hosts
    return last
  }
}

/** The user's computers. */
export function useHosts(ctl: MultiNodeController) {
  const [read] = useState(() => steadyHosts(ctl))
  return useSyncExternalStore(ctl.changes.subscribe, read)
}

/** Whether the list has arrived; until then an empty one says nothing. */
export const useHostsSeen = (ctl: MultiNodeController) =>
  useSyncExternalStore(ctl.changes.subscribe, () => ctl.hostsSeen)

/** True from the first failure to reach the relay until the list arrives, also while it is tried again. */
export function useHostsMissing(ctl: MultiNodeController) {
  const seen = useHostsSeen(ctl)
  const isDown = useSyncExternalStore(ctl.changes.subscribe, () => ctl.status === 'offline')
  const [missing, setMissing] = useState(false)
  const next = !seen && (isDown || missing)
  if (next !== missing) setMissing(next)
  return next
}
