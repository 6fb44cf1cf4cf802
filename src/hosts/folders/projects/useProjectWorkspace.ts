import { useEffect, useSyncExternalStore } from 'react'
import type { ProjectWorkspaceState } from '#relay/hosts/ProjectWorkspaceEntry.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'

/** What is known of a session's project folders; read anew whenever its computer comes into reach. */
export function useProjectWorkspace(
  ctl: MultiNodeController,
  host: string | undefined,
  sessionId: string,
  enabled: boolean,
): ProjectWorkspaceState | undefined {
  const account = useController(ctl, accountKeyOf)
  const isThere = useController(ctl, (ctl) => host !== undefined && ctl.reachOf(host) === 'there')
  useEffect(() => {
    if (enabled && host && isThere) load(ctl, host, sessionId)
  }, [ctl, account, host, sessionId, enabled, isThere])

  const subscribe = (listener: () => void) => {
    const stops = [ctl.onProjectWorkspacesChanged(listener), ctl.changes.subscribe(listener)]
    return () => {
      for (const stop of stops) stop()
    }
  }
  return useSyncExternalStore(subscribe, () => (enabled && host ? stateOf(ctl, host, sessionId) : undefined))
}

/** The state of the folders tells what went wrong. */
export function load(ctl: MultiNodeController, host: string, sessionId: string) {
  try {
    ctl.loadProjectWorkspace({ host, sessionId }).catch(() => {})
  } catch {
    // An assistant in the cloud that has gone.
  }
}

export function stateOf(ctl: MultiNodeController, host: string, sessionId: string) {
  try {
    return ctl.projectWorkspaceState({ host, sessionId })
  } catch {
    // The same.
  }
}
