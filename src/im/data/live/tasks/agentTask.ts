import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, isCount, isRecord, readRows, textOf } from '#shared/records.ts'
import { sameJson } from '#shared/sameJson.ts'
import { givenName } from '#shared/text/directionMarks.ts'

const actionKinds = ['read', 'edit', 'test', 'search', 'command', 'think', 'other'] as const
export type ActionKind = (typeof actionKinds)[number]

/** What a colleague waits for somebody to say. */
interface TaskAsk {
  /** "permission", or a question. */
  kind: string
  question: string
  canAnswer: boolean
  waitingOn?: string
  options: readonly string[]
  multi: boolean
  questionId: string
}

export interface TaskStep {
  at?: number
  stage: string
  detail: string
  type?: ActionKind
}

export interface SubTask {
  id: string
  label: string
  status: 'queued' | 'running' | 'done' | 'failed'
  detail?: string
}

/** What an AI colleague or a bot does for a group. */
export interface AgentTaskStatus {
  /** Without one nothing can be done about it. */
  taskId?: string
  name: string
  colleagueId?: string
  isBot?: true
  /** "awaiting", "queued", "running", "done", "denied", "cancelled" or "failed". */
  status: string
  /** "queued", "thinking", "history", "working", "done", "failed", or another word of the relay. */
  stage: string
  background?: true
  canCancel?: true
  canApprove?: boolean
  ownerUsername?: string
  requester?: string
  detail?: string
  /** How long it has waited. */
  sinceMs?: number
  /** How long it has run, as of the moment when the list was loaded. */
  tookMs?: number
  hostOnline?: boolean
  noReply?: true
  noReplyReason?: string
  afterError?: string
  /** The message that began it. */
  triggerSeq?: number
  pendingAsk?: TaskAsk
  currentAction?: { type?: ActionKind; label?: string }
  steps: readonly TaskStep[]
  subTasks: readonly SubTask[]
  backgroundWork?: { backgroundTasks: number; activeAgents: number }
}

const onlyTrue = (value: unknown) => (value === true ? true : undefined)
const flagOf = (value: unknown) => (typeof value === 'boolean' ? value : undefined)
const kindOf = (value: unknown) => actionKinds.find((kind) => kind === value)

function readAsk(value: unknown): TaskAsk | undefined {
  if (!isRecord(value)) return undefined
  return definedFields({
    kind: textOf(value.kind),
    question: textOf(value.question),
    canAnswer: value.canAnswer === true,
    waitingOn: filledText(value.waitingOn),
    options: [...new Set(readRows(value.options, filledText))],
    multi: value.multi === true,
    questionId: textOf(value.questionId),
  })
}

const readStep = (value: unknown): TaskStep | undefined =>
  isRecord(value)
    ? definedFields({
        at: finiteNumber(value.t),
        stage: textOf(value.stage),
        detail: textOf(value.detail),
        type: kindOf(value.type),
      })
    : undefined

function readSubTask(value: unknown): SubTask | undefined {
  if (!isRecord(value)) return undefined
  const status = (['queued', 'done', 'failed'] as const).find((known) => known === value.status)
  const label = textOf(value.label)
  return definedFields({
    id: textOf(value.id) || label,
    label,
    status: status ?? 'running',
    detail: filledText(value.detail),
  })
}

function readBackgroundWork(value: unknown) {
  if (!isRecord(value)) return undefined
  const { activeAgents, backgroundTasks } = value
  return isCount(activeAgents) && isCount(backgroundTasks) ? { activeAgents, backgroundTasks } : undefined
}

export function readAgentTask(value: unknown): AgentTaskStatus | undefined {
  if (!isRecord(value)) return undefined
  const { currentAction: action } = value
  return definedFields({
    taskId: filledText(value.taskId),
    name: givenName(value.name) ?? '',
    colleagueId: filledText(value.colleagueId),
    isBot: onlyTrue(value.isBot),
    status: textOf(value.status),
    stage: textOf(value.stage),
    background: onlyTrue(value.background),
    canCancel: onlyTrue(value.canCancel),
    canApprove: flagOf(value.canApprove),
    ownerUsername: filledText(value.ownerUsername),
    requester: filledText(value.requester),
    detail: filledText(value.detail),
    sinceMs: finiteNumber(value.sinceMs),
    tookMs: finiteNumber(value.tookMs),
    hostOnline: flagOf(value.hostOnline),
    noReply: onlyTrue(value.noReply),
    noReplyReason: filledText(value.noReplyReason),
    afterError: filledText(value.afterError),
    triggerSeq: finiteNumber(value.triggerSeq),
    pendingAsk: readAsk(value.pendingAsk),
    currentAction: isRecord(action)
      ? definedFields({ type: kindOf(action.type), label: filledText(action.label) })
      : undefined,
    steps: readRows(value.steps, readStep),
    subTasks: [...new Map(readRows(value.subTasks, readSubTask).map((row) => [row.id, row])).values()],
    backgroundWork: readBackgroundWork(value.backgroundWork),
  })
}

export const isActivityFinished = (status: string) =>
  ['done', 'failed', 'denied', 'cancelled'].includes(status)

/** Somebody has to answer or to allow something. */
export const needsUserAction = ({ canApprove, pendingAsk, status }: AgentTaskStatus) =>
  pendingAsk !== undefined || (status === 'awaiting' && canApprove === true)

/** How long it has run by now; that of a task under way goes on counting between two lists. */
export function activityElapsedMs({ status, tookMs }: AgentTaskStatus, fetchedAt: number, now: number) {
  if (tookMs === undefined || isActivityFinished(status)) return tookMs
  return tookMs + Math.max(0, now - fetchedAt)
}

/** What is being done right now, in the colleague's own words; nothing before it has begun. */
export const activityCurrentStep = ({ currentAction, detail, stage }: AgentTaskStatus) =>
  stage === 'queued' ? undefined : (currentAction?.label ?? detail)

const inMinutes = (tasks: readonly AgentTaskStatus[]) =>
  tasks.map(({ sinceMs = 0, ...task }) => ({ ...task, sinceMs: Math.floor(sinceMs / 60_000) }))

/** Lists that differ by less than a minute of waiting look the same. */
export const sameAgentStatus = (one: readonly AgentTaskStatus[], other: readonly AgentTaskStatus[]) =>
  sameJson(inMinutes(one), inMinutes(other))
