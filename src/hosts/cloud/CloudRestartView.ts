import type { CloudWorkspace } from '#relay/cloud/workspaces.ts'
import type { Translate } from '#shared/text/translate.ts'
import { cloudStopReason } from './cloudTexts.ts'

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

/** What came of it. */
export function restartText({ phase, message, reason = '' }: CloudRestartView, tr: Translate) {
  if (phase === 'done') return tr('云 Nimbra 已重启。重启前没回完的消息不会自动重发。')
  if (phase === 'uncertain') return tr('网络不稳，没能确认是否已开始重启。再点一次不会重复重启。')
  return message ?? tr('重启没有成功：') + cloudStopReason(reason, tr)
}
