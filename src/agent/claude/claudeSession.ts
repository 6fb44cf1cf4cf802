import { definedFields } from '#shared/definedFields.ts'
import { countOf, filledText, finiteNumber, isRecord, readRows, textOf } from '#shared/records.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import type { Translate } from '#shared/text/translate.ts'

/** In the order in which they are offered. The names are the same in every language. */
export const claudeEffortLabels = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra',
  max: 'Max',
} as const

export type ClaudeEffort = keyof typeof claudeEffortLabels

export const claudeEfforts = Object.keys(claudeEffortLabels) as ClaudeEffort[]

/** With what a session works; without a model or an effort the computer's own choice counts. */
export interface ClaudeRuntime {
  model?: string
  effort?: ClaudeEffort
  ultracode: boolean
}

/** One native coding session of a computer. */
export interface ClaudeSession extends ClaudeRuntime {
  id: string
  title: string
  /** Its project folder, empty when nobody knows it. */
  cwd: string
  messageCount: number
  updatedAt?: number
  /** Whether it takes further turns from the phone. */
  resumable: boolean
  /** "desktop-sandbox" for one that runs in the desktop app's own sandbox. */
  source?: string
}

export interface ClaudeImage {
  mediaType: string
  dataBase64: string
}

export interface ClaudeMessage {
  id: string
  role: 'user' | 'assistant'
  text: string
  images?: ClaudeImage[]
  /** A divider instead of a message: "compaction", "interrupted", "run-error" or a background task's notice. */
  kind?: string
  taskStatus?: string
  taskLabel?: string
}

export interface ClaudeTranscript {
  session: ClaudeSession
  messages: ClaudeMessage[]
}

export interface ClaudeModel {
  id: string
  label: string
}

/** What every turn from the phone runs with. */
export const claudePermissionMode = 'bypassPermissions'

export const readClaudeEffort = (value: unknown) => claudeEfforts.find((effort) => effort === value)

/** Milliseconds, or a date as text. */
function readMoment(value: unknown) {
  const moment = new Date(finiteNumber(value) ?? textOf(value)).getTime()
  return Number.isNaN(moment) ? undefined : moment
}

/** Also reads the little that a computer tells of a session that it has just created. */
export function readClaudeSession(value: unknown): ClaudeSession | undefined {
  if (!isRecord(value)) return undefined
  const id = filledText(value.id)
  if (!id) return undefined
  return definedFields({
    id,
    title: givenName(value.title) ?? '',
    cwd: textOf(value.cwd),
    messageCount: countOf(value.messageCount),
    updatedAt: readMoment(value.updatedAt),
    model: filledText(value.model),
    effort: readClaudeEffort(value.effort),
    ultracode: value.ultracode === true,
    resumable: value.resumable === true,
    source: filledText(value.source),
  })
}

export const readClaudeSessions = (reply: unknown) => readRows(reply, readClaudeSession)

function readImage(value: unknown): ClaudeImage | undefined {
  if (!isRecord(value)) return undefined
  const { mediaType, dataBase64 } = value
  if (typeof mediaType !== 'string' || !/^image\/[\w.+-]+$/.test(mediaType)) return undefined
  return typeof dataBase64 === 'string' && dataBase64 ? { mediaType, dataBase64 } : undefined
}

function readMessage(value: unknown): ClaudeMessage | undefined {
  if (!isRecord(value)) return undefined
  const { role } = value
  const id = filledText(value.id)
  if (!id || (role !== 'user' && role !== 'assistant')) return undefined
  const images = readRows(value.images, readImage)
  return definedFields({
    id,
    role,
    text: textOf(value.text),
    images: images.length ? images : undefined,
    kind: filledText(value.kind),
    taskStatus: filledText(value.taskStatus),
    taskLabel: filledText(value.taskLabel),
  })
}

/** A session with what was said in it. */
export function readClaudeTranscript(reply: unknown): ClaudeTranscript | undefined {
  const session = readClaudeSession(reply)
  if (!session) return undefined
  return { session, messages: readRows((reply as Record<string, unknown>).messages, readMessage) }
}

function readModel(value: unknown): ClaudeModel | undefined {
  const id = isRecord(value) ? filledText(value.id) : undefined
  return id ? { id, label: filledText((value as Record<string, unknown>).label) ?? id } : undefined
}

export const readClaudeModels = (reply: unknown) => readRows(reply, readModel)

export const claudeModelLabel = (model: string | undefined, tr: Translate) =>
  model ? model.replace(/^claude-/, '').replaceAll('-', ' ') : tr('默认模型')

export function claudeRuntimeLabel({ model, effort, ultracode }: ClaudeRuntime, tr: Translate) {
  const strength = ultracode ? 'Ultracode' : effort ? claudeEffortLabels[effort] : tr('默认推理')
  return `${claudeModelLabel(model, tr)} · ${strength}`
}
