import { useState, useSyncExternalStore } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { scopeInCloud } from './scopeInCloud.ts'

interface HostScope {
  /** What the host is spoken to through. */
  ctl: MultiNodeController
  /** A screen stays with its controller: another number needs another screen. */
  number: number
}

/** Answers with the same scope for as long as it is good. */
function scopeReader(ctl: MultiNodeController, world: World) {
  const ofComputers: HostScope = { ctl, number: 0 }
  let ofCloud: HostScope | undefined
  let made = 0
  return (device: string | undefined) => {
    if (!isCloudHostId(device)) return ofComputers
    if (ofCloud?.ctl.host === device && ofCloud.ctl.boundCloudCurrent) return ofCloud
    const scope = scopeInCloud(ctl, device, world)
    ofCloud = scope && { ctl: scope, number: ++made }
    return ofCloud
  }
}

/** How a host is spoken to; not at all while one in the cloud has to be found again for a renewed sign-in. */
export function useHostScope(ctl: MultiNodeController, device: string | undefined, world: World) {
  const [read] = useState(() => scopeReader(ctl, world))
  return useSyncExternalStore(ctl.changes.subscribe, () => read(device))
}
