import { definedFields } from '#shared/definedFields.ts'
import { countOf, filledText, isRecord, readRows, textOf } from '#shared/records.ts'
import { timeOf } from './fields.ts'

/** What the workbench's assistant is asked. */
export interface AssistantAsk {
  workbenchId?: string
  /** May be empty when there are pictures. */
  question: string
  history: readonly { role: 'user' | 'assistant'; text: string }[]
  fileIds?: readonly string[]
  locale: string
}

/** How things stood when the assistant answered. */
export interface WorkbenchSnapshot {
  spaceName: string
  openTasks: number
  doneTasks: number
  results: number
  runningAgents: number
  awaitingApprovals: number
  recentComments: number
}

/** Something that the assistant has done on behalf of whoever asked. */
export interface AssistantAction {
  tool: string
  label: string
  ok: boolean
  detail?: string
}

export interface AssistantReply {
  /** Markdown. */
  answer: string
  generatedAt?: number
  modelLabel?: string
  snapshot?: WorkbenchSnapshot
  actions: readonly AssistantAction[]
}

export function readWorkbenchSnapshot(value: unknown): WorkbenchSnapshot | undefined {
  if (!isRecord(value)) return undefined
  return {
    spaceName: textOf(value.spaceName),
    openTasks: countOf(value.openTasks),
    doneTasks: countOf(value.doneTasks),
    results: countOf(value.results),
    runningAgents: countOf(value.runningAgents),
    awaitingApprovals: countOf(value.awaitingApprovals),
    recentComments: countOf(value.recentComments),
  }
}

export function readAssistantAction(value: unknown): AssistantAction | undefined {
  const label = isRecord(value) && filledText(value.label)
  if (!label) return undefined
  return definedFields({
    tool: textOf(value.tool),
    label,
    ok: value.ok === true,
    detail: filledText(value.detail),
  })
}

/** Nothing for an answer without words: then the question wasn't answered. */
export function readAssistantReply(value: Record<string, unknown>): AssistantReply | undefined {
  const answer = filledText(value.answer)
  if (!answer) return undefined
  return definedFields({
    answer,
    generatedAt: timeOf(value.generatedAt) || undefined,
    modelLabel: filledText(value.modelLabel),
    snapshot: readWorkbenchSnapshot(value.snapshot),
    actions: readRows(value.actions, readAssistantAction),
  })
}
