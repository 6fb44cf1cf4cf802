import type { Controller } from '../controller.ts'
import type { RelayNodeId } from '../http/relayNodes.ts'
import type { HostRow } from '../socket/frames.ts'
import type { RelayStatus } from '../socket/RelayConnection.ts'

/** Which region sees each computer: the first that lists it, unless only a later one has it online. */
export function rebuildHostIndex(regions: Iterable<[RelayNodeId, Pick<Controller, 'hosts'>]>) {
  const index = new Map<string, RelayNodeId>()
  const online = new Set<string>()
  for (const [node, controller] of regions) {
    for (const row of controller.hosts) {
      if (!index.has(row.device) || (row.online && !online.has(row.device))) index.set(row.device, node)
      if (row.online) online.add(row.device)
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
