import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { useHosts } from '../list/useHosts.ts'
import { cloudWorkspaceHostsFor } from './CloudWorkspaceHosts.ts'

/** The workspaces in the cloud; undefined while nobody knows them yet. */
export const useCloudWorkspaceHosts = (ctl: MultiNodeController) =>
  useStore(useController(ctl, cloudWorkspaceHostsFor)).rows

/** Where the user has an assistant to talk to: their computers first, then their workspaces in the cloud. */
export function useAssistantHosts(ctl: MultiNodeController): readonly HostRow[] {
  const hosts = useHosts(ctl)
  const clouds = useCloudWorkspaceHosts(ctl) ?? []
  return [...hosts, ...clouds.filter(({ device }) => !hosts.some((host) => host.device === device))]
}
