import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { World } from '#shared/hosts/sessionIds.ts'

/**
 * What one world of an assistant in the cloud is spoken to through; nothing until the phone has found the assistant, be it
 * after a start or for a renewed sign-in.
 */
export function scopeInCloud(
  ctl: Pick<MultiNodeController, 'cloudAssistTargets' | 'cloudScope' | 'moduleIdentity' | 'moduleScope'>,
  device: string,
  world: World,
) {
  const identity = ctl.moduleIdentity(device)
  const plain = ctl.cloudAssistTargets.find(({ hostDeviceId }) => hostDeviceId === device)
  const scope = identity
    ? ctl.moduleScope(identity, world)
    : plain && world === 'workspace'
      ? ctl.cloudScope(plain)
      : undefined
  return scope?.boundCloudCurrent ? scope : undefined
}
