import { useEffect, useState } from 'react'
import { signInKey } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { useHosts } from '../list/useHosts.ts'
import { CloudWorkspaceHosts } from './CloudWorkspaceHosts.ts'

const pollMs = 30_000

/** Where the user has an assistant to talk to: their computers first, then their workspaces in the cloud. */
export function useAssistantHosts(ctl: MultiNodeController): readonly HostRow[] {
  const hosts = useHosts(ctl)
  const owner = useController(ctl, signInKey)
  const [cloud] = useState(() => new CloudWorkspaceHosts(ctl))
  const known = useStore(cloud)
  useVisiblePolling(cloud.load, pollMs)
  useEffect(() => void cloud.load(), [cloud, owner])
  const others =
    known.owner === owner
      ? known.rows.filter(({ device }) => !hosts.some((host) => host.device === device))
      : []
  return [...hosts, ...others]
}
