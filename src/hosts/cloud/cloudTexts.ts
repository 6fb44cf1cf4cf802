import type { Translate } from '#shared/text/translate.ts'

export interface CloudConfig {
  claimsEnabled: boolean
  /** "full", "unavailable", "disabled", or anything else while assistants are given out. */
  claimStatus: string
}

const claimRefusals: Record<string, string> = {
  full: '暂时没有名额，请关注后续开放。',
  unavailable: '云端暂不可用，请稍后再试。',
  disabled: '云 Nimbra 暂未开放领取。',
}

/** Why nobody can have an assistant in the cloud now; empty when they can. Translated by the caller. */
export const cloudClaimNotice = ({ claimsEnabled, claimStatus }: CloudConfig) =>
  claimRefusals[claimStatus] ?? (claimsEnabled ? '' : claimRefusals.disabled!)

const claimErrors: Record<string, string | undefined> = {
  CLOUD_CAPACITY_EXHAUSTED: claimRefusals.full,
  CLOUD_NO_HEALTHY_NODE: claimRefusals.unavailable,
  CLOUD_CLAIMS_DISABLED: claimRefusals.disabled,
}

export const cloudClaimErrorText = (code: string | undefined, message: string) =>
  (code && claimErrors[code]) || message

const restartErrors: Record<string, string> = {
  CLOUD_BAD_OPERATION: '服务器还没升级到支持重启云 Nimbra，请稍后再试。',
  CLOUD_NODE_OFFLINE: '云 Nimbra 所在的机器暂时离线，现在无法重启。',
  CLOUD_WORKSPACE_STOPPED: '云 Nimbra 已被停用，现在不能重启。',
  CLOUD_INVALID_TRANSITION: '云 Nimbra 正在准备或注销，现在不能重启。',
  CLOUD_WORKSPACE_NOT_FOUND: '找不到你的云 Nimbra，请刷新后再试。',
  CLOUD_CONTROL_DISABLED: '云端暂不可用，请稍后再试。',
}

export const cloudRestartErrorText = (code: string, tr: Translate) =>
  restartErrors[code] ? tr(restartErrors[code]) : tr('没能重启云 Nimbra：') + code

const stopReasons: Record<string, string> = {
  'guest-failed': '运行出错',
  'manager-restarted': '云端管理程序重启',
  'start-failed': '启动失败',
  unreported: '原因未上报',
}

/** Why it stopped, in words, with the cloud's own behind them. */
export function cloudStopReason(reason: string, tr: Translate) {
  const kind = reason.split(':')[0]!.trim()
  const text = /\bNODE_LEASE_REFUSED\b/.test(reason)
    ? '云端时钟或租约异常'
    : (stopReasons[kind] ?? '云 Nimbra 中断')
  return reason ? `${tr(text)} (${reason})` : tr(text)
}
