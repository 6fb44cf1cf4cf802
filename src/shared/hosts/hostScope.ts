import { type CloudIdentity, isCloudHostId } from './cloudIdentity.ts'

interface CloudIdentities {
  /** Set on a controller that speaks to one assistant in the cloud only. */
  boundCloud?: CloudIdentity
  moduleIdentity(hostDeviceId: string): CloudIdentity | undefined
  cloudAssistTargets: readonly CloudIdentity[]
}

export const cloudBindingKey = ({ hostDeviceId, workspaceId, generation }: CloudIdentity) =>
  `${hostDeviceId}:${encodeURIComponent(workspaceId)}:${generation}`

/**
 * The scope of what is cached or drafted for a computer. An assistant in the cloud that was replaced starts
 * afresh; one whose identity isn't known has none yet.
 */
export function hostScopeKey(
  controller: CloudIdentities,
  hostDeviceId: string | undefined,
  world: string | undefined,
): string | undefined {
  if (!isCloudHostId(hostDeviceId)) return hostDeviceId
  const isHost = (identity: CloudIdentity | undefined) => identity?.hostDeviceId === hostDeviceId
  const { boundCloud, cloudAssistTargets } = controller
  const identity = isHost(boundCloud)
    ? boundCloud
    : (world === 'code' && controller.moduleIdentity(hostDeviceId)) || cloudAssistTargets.find(isHost)
  if (!identity?.workspaceId || !isHost(identity)) return
  return Number.isSafeInteger(identity.generation) && identity.generation > 0
    ? cloudBindingKey(identity)
    : undefined
}
