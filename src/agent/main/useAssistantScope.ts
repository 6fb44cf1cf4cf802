import { useState, useSyncExternalStore } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'

interface AssistantScope {
  /** What the conversation is led through. */
  ctl: MultiNodeController
  /** A conversation stays with its controller: another number needs another conversation. */
  number: number
}

/** Answers with the same scope for as long as it is good. */
function scopeReader(ctl: MultiNodeController) {
  const ofComputers: AssistantScope = { ctl, number: 0 }
  let ofCloud: AssistantScope | undefined
  let made = 0
  return (device: string | undefined) => {
    if (!isCloudHostId(device)) return ofComputers
    if (ofCloud?.ctl.host === device && ofCloud.ctl.boundCloudCurrent) return ofCloud
    const identity = ctl.moduleIdentity(device)
    const scope = identity && ctl.moduleScope(identity, 'workspace')
    ofCloud = scope?.boundCloudCurrent ? { ctl: scope, number: ++made } : undefined
    return ofCloud
  }
}

/** How an assistant is spoken to; not at all while one in the cloud has to be found again for a renewed sign-in. */
export function useAssistantScope(ctl: MultiNodeController, device: string | undefined) {
  const [read] = useState(() => scopeReader(ctl))
  return useSyncExternalStore(ctl.changes.subscribe, () => read(device))
}
