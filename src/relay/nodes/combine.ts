import type { Controller } from '../controller.ts'
import type { RelayNodeId } from '../http/relayNodes.ts'
import type { HostRow } from '../socket/frames.ts'
import type { RelayStatus } from '../socket/RelayConnection.ts'

type Region = Pick<Controller, 'hosts' | 'hostsSeen' | 'status'>

/**
 * Which region reaches each computer: the first that has it online, else the first that lists it. What a region said
 * before its link went away gives way to what another says now.
 */
export function rebuildHostIndex(regions: Iterable<[RelayNodeId, Region]>) {
  const index = new Map<string, RelayNodeId>()
  const certainties = new Map<string, number>()
  for (const [node, { hosts, hostsSeen, status }] of regions) {
    const whenOnline = hostsSeen && status === 'online' ? 2 : 1
    for (const { device, online } of hosts) {
      const certainty = online ? whenOnline : 0
      if (certainty <= (certainties.get(device) ?? -1)) continue
      index.set(device, node)
      certainties.set(device, certainty)
    }
  }
  return index
}

/** Every computer once, in the order of its first appearance; a row that is online wins over one that isn't. */
export function mergeHosts(lists: readonly (readonly HostRow[])[]): HostRow[] {
  const rows = new Map<string, HostRow>()
  for (const row of lists.flat()) {
    if (row.device.startsWith('cloud-')) continue
    const kept = rows.get(row.device)
    if (!kept || (row.online && !kept.online)) rows.set(row.device, row)
  }
  return [...rows.values()]
}

/** One status for all regions: the best any of them has, unless the password was changed. */
export function combineStatus(
  regions: readonly Pick<Controller, 'status' | 'authProblem'>[],
  primary: Pick<Controller, 'status'>,
): RelayStatus {
  if (regions.some((controller) => controller.authProblem === 'password_changed')) return 'disconnected'
  const best = (['online', 'pending', 'connecting'] as const).find((status) =>
    regions.some((controller) => controller.status === status),
  )
  return best ?? primary.status
}
