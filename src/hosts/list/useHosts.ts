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

/** How the list of computers stands; an empty one says something only once it is settled. */
type HostsState = 'awaited' | 'missing' | 'settled'

/**
 * From the first failure to reach the relay the list is missing, also while that is tried again. To a phone that waits
 * for its approval the relay tells no computers.
 */
export function nextHostsState(
  before: HostsState,
  { status, hostsSeen }: Pick<MultiNodeController, 'status' | 'hostsSeen'>,
): HostsState {
  if (hostsSeen || status === 'pending') return 'settled'
  return status === 'offline' || before === 'missing' ? 'missing' : 'awaited'
}

export function useHostsState(ctl: MultiNodeController) {
  const [state, setState] = useState<HostsState>('awaited')
  const next = useSyncExternalStore(ctl.changes.subscribe, () => nextHostsState(state, ctl))
  if (next !== state) setState(next)
  return next
}
