import { definedFields } from '../definedFields.ts'
import { isRecord, trimmedText } from '../records.ts'
import type { Translate } from '../text/translate.ts'

const statusLabels = {
  completed: '任务已完成',
  blocked: '任务受阻',
  waiting_external: '等待外部结果',
  incomplete: '任务未确认完成',
} as const

type TaskReportStatus = keyof typeof statusLabels

/** How an assistant says that its task ended. */
export interface TaskReport {
  status: TaskReportStatus
  summary: string
  /** The task stopped where the user was to take over. */
  completionKind?: 'user_handoff'
  evidence?: string[]
  remaining?: string
  reason?: string
  resume?: { toolUseId: string; taskId?: string }
  unreported?: true
  phoneUse?: 'read' | 'changed'
  reply?: string
}

const clippedText = (value: unknown, limit = 2000) => trimmedText(value)?.slice(0, limit)

const isStatus = (value: unknown): value is TaskReportStatus =>
  typeof value === 'string' && Object.hasOwn(statusLabels, value)

export function parseTaskReport(value: unknown): TaskReport | undefined {
  if (!isRecord(value) || !isStatus(value.status)) return undefined
  const { status, completionKind, phoneUse } = value
  const isHandoff = completionKind === 'user_handoff' && status === 'completed'
  const summary = clippedText(value.summary)
  if ((completionKind !== undefined && !isHandoff) || !summary) return undefined

  const evidence = readEvidence(value.evidence)
  const remaining = clippedText(value.remaining)
  const reason = clippedText(value.reason)
  const resume = readResume(value.resume)
  if (status === 'completed' && !evidence) return undefined
  if (status === 'blocked' && !(reason && remaining)) return undefined
  if (status === 'waiting_external' && !(resume && remaining)) return undefined

  const reply = clippedText(value.reply)
  return definedFields({
    status,
    summary,
    completionKind: isHandoff ? 'user_handoff' : undefined,
    evidence,
    remaining,
    reason,
    resume,
    unreported: value.unreported === true && status === 'incomplete' ? true : undefined,
    phoneUse: phoneUse === 'read' || phoneUse === 'changed' ? phoneUse : undefined,
    reply: reply === summary ? undefined : reply,
  })
}

function readEvidence(value: unknown) {
  const texts = Array.isArray(value)
    ? value.flatMap((entry) => clippedText(entry, 1000) ?? []).slice(0, 12)
    : []
  return texts.length ? texts : undefined
}

function readResume(value: unknown): TaskReport['resume'] {
  if (!isRecord(value)) return undefined
  const toolUseId = clippedText(value.toolUseId, 200)
  return toolUseId ? definedFields({ toolUseId, taskId: clippedText(value.taskId, 200) }) : undefined
}

/** The outcome in a few words, to be translated. */
export function taskReportLabel(report: TaskReport | string): string | undefined {
  if (typeof report === 'string') return isStatus(report) ? statusLabels[report] : undefined
  if (report.completionKind) return '已按要求停下'
  return report.unreported ? '已回复' : statusLabels[report.status]
}

/** The whole report as people read it. */
export function taskReportText(report: TaskReport, translate: Translate = (text) => text): string {
  const { summary, completionKind, evidence, remaining, reason, unreported } = report
  const label = translate(taskReportLabel(report)!)
  if (unreported) return reason ? `${label} · ${reason}` : label
  return [
    `${label}：${summary}`,
    reason && translate('原因：') + reason,
    remaining && `${translate(completionKind ? '交接事项' : '尚未完成')}：${remaining}`,
    evidence && translate('结果依据：') + evidence.join('；'),
  ]
    .filter(Boolean)
    .join('\n')
}
