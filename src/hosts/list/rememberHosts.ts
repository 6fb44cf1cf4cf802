import { type Clock, systemClock } from '#platform/clock.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { RelayNodeId } from '#relay/http/relayNodes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type HostRow, readHostRows } from '#relay/socket/frames.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

const key = 'tovra.hosts'

/** Most starts have the computers before anyone misses them, and need not call them offline first. */
const patienceMs = 1000

/**
 * Keeps the user's computers for a start without a network: each region that owes its list shows the last one, as
 * offline. The answer ends it.
 */
export function rememberHosts(
  ctl: MultiNodeController,
  store: KeyValueStore = keyValue,
  clock: Clock = systemClock,
) {
  const user = ctl.username
  const known = readHosts(store, user, [...ctl.children.keys()])
  let isLate = false

  const follow = () => {
    const regions = [...ctl.children]
    const told = regions.filter(([id, { hosts, hostsSeen }]) => hostsSeen && known.get(id) !== hosts)
    if (told.length) {
      for (const [id, { hosts }] of told) known.set(id, hosts)
      store.set(key, JSON.stringify({ user, hosts: Object.fromEntries(known) }))
    }
    if (!isLate && ctl.status !== 'offline' && !regions.some(([, { hostsSeen }]) => hostsSeen)) return
    for (const [id, region] of regions) {
      const rows = known.get(id)
      if (!region.conn || region.hostsSeen || region.hosts.length || !rows?.length) continue
      // The first of them opens by itself, so it should be one that people talk to.
      const lastOnlineFirst = [...rows].sort((one, other) => Number(other.online) - Number(one.online))
      region.showKnownHosts(lastOnlineFirst.map((host) => ({ ...host, online: false })))
    }
  }
  const stopWaiting = clock.after(patienceMs, () => {
    isLate = true
    follow()
  })
  const unfollow = ctl.changes.subscribe(follow)
  follow()
  return () => {
    stopWaiting()
    unfollow()
  }
}

/** Whoever signed out leaves no names of computers behind. */
export const forgetHosts = () => keyValue.remove(key)

function readHosts(store: KeyValueStore, user: string, regions: readonly RelayNodeId[]) {
  const stored = parseJson(store.get(key) ?? '')
  const lists = isRecord(stored) && stored.user === user && isRecord(stored.hosts) ? stored.hosts : {}
  return new Map<RelayNodeId, readonly HostRow[]>(regions.map((id) => [id, readHostRows(lists[id])]))
}
