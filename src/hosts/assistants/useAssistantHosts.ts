import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { useHosts } from '../list/useHosts.ts'

/** The user's assistants in the cloud, also those that rest; undefined while nobody knows them yet. */
export function useCloudAssistants(ctl: MultiNodeController): readonly HostRow[] | undefined {
  const tr = useTr()
  const listed = useController(ctl, ({ cloud }) => cloud.listed)
  return (
    listed &&
    [...listed.values()].map(({ identity, name, ready }) => ({
      device: identity.hostDeviceId,
      name: name ?? tr('云 Nimbra · ') + identity.workspaceId.slice(0, 8),
      platform: 'cloud',
      online: ready,
    }))
  )
}

/** Where the user has an assistant to talk to: their computers first, then their assistants in the cloud. */
export function useAssistantHosts(ctl: MultiNodeController): readonly HostRow[] {
  const hosts = useHosts(ctl)
  const clouds = useCloudAssistants(ctl) ?? []
  return [...hosts, ...clouds.filter(({ device }) => !hosts.some((host) => host.device === device))]
}
