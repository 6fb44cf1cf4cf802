import { normalizeAccount } from '#shared/account/names.ts'
import type { ContentReport } from '#shared/media/contentReports.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'

export const reportReasons = [
  { id: 'porn', label: '色情低俗' },
  { id: 'abuse', label: '骚扰辱骂' },
  { id: 'fraud', label: '诈骗' },
  { id: 'illegal', label: '违法违规' },
  { id: 'spam', label: '垃圾广告' },
  { id: 'other', label: '其他' },
] as const
export type ReportReason = (typeof reportReasons)[number]['id']

export const aiReportHint = '这条回复的内容会随举报一起发给我们核实'
export const aiReportUnsupportedText = '服务器还没升级到能举报 AI 内容的版本，请稍后再试'

/** In UTF-16 units, as a field counts. */
export const reportNoteMax = 200

/** What somebody reports. A person may be met in a group. */
export type ReportTarget =
  | { kind: 'message'; conv: string; seq: number }
  | { kind: 'user'; username: string; conv?: string }
  | { kind: 'group'; conv: string }
  | { kind: 'moment'; id: string }
  | { kind: 'ai'; ai: ContentReport }

export function reportPayload(target: ReportTarget, reason: ReportReason, note: string) {
  const words = cutToUnits(note.trim(), reportNoteMax)
  return { ...target, reason, ...(words && { note: words }) }
}

interface ReportableMessage {
  seq: number
  sender: string
  type?: string
  /** It has not reached the relay yet. */
  local?: boolean
  /** It comes from an AI colleague or a bot, who answer for nobody. */
  agent?: unknown
  bot?: unknown
  senderBot?: unknown
}

const isNotice = (type: string | undefined) => type === 'system' || type === 'revoked' || type === 'revoke'

/** Whether a chat message can be reported: others' messages, and what programs write. */
export function isReportableMessage(
  message: ReportableMessage,
  me: string,
  conv: string | undefined,
): boolean {
  const { agent, bot, local, sender, senderBot, seq, type } = message
  if (!conv || conv.startsWith('s:') || local || !(seq > 0) || isNotice(type)) return false
  return Boolean(agent || bot || senderBot) || normalizeAccount(sender) !== normalizeAccount(me)
}
