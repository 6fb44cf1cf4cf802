import type { CloudWorkspace } from '#relay/cloud/workspaces.ts'

/** A restart that was asked for on this page. */
export interface CloudRestartView {
  workspaceId: string
  /** The generation that it ends. */
  baseline: number
  phase: 'sending' | 'running' | 'uncertain' | 'failed' | 'done'
  /** The number of the look at which it was asked for: older ones say nothing of it. */
  since: number
  /** The generation that ends it, once known. */
  target?: number
  /** Why it failed: the cloud's own word, or a text. */
  reason?: string
  message?: string
}

export const isRestarting = (restart: CloudRestartView | undefined) =>
  restart?.phase === 'sending' || restart?.phase === 'running'

/** What a look at the workspace tells of the restart; nothing when there is none any more. */
export function advanceRestart(
  restart: CloudRestartView,
  workspace: CloudWorkspace | undefined,
  look: number,
): CloudRestartView | undefined {
  if (workspace?.workspaceId !== restart.workspaceId || workspace.state === 'deleting') return undefined
  const { generation, state, lastFailure } = workspace
  if (restart.phase === 'uncertain' && generation > restart.baseline)
    return advanceRestart({ ...restart, phase: 'running', target: restart.baseline + 1 }, workspace, look)
  if (restart.phase !== 'running') return restart
  if (restart.target === undefined) return look > restart.since ? { ...restart, target: generation } : restart
  if (generation < restart.target) return restart
  if (state === 'error' && lastFailure && lastFailure.generation >= restart.target)
    return { ...restart, phase: 'failed', reason: lastFailure.reason }
  return state === 'ready' ? { ...restart, phase: 'done' } : restart
}
