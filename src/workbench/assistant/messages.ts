import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { workbenchAskMaxImages } from '#shared/results/limits.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import {
  type AssistantAction,
  readAssistantAction,
  readWorkbenchSnapshot,
  type WorkbenchSnapshot,
} from '../records/assistant.ts'

/** A picture that went with a question. */
export interface AssistantImageRef {
  fileId: string
  name: string
  /** Address of the picked file, for as long as it is held. */
  thumb?: string
}

export interface AssistantMessage {
  id: string
  role: 'user' | 'assistant'
  /** What was asked, the answer in Markdown, or why there is none. */
  text: string
  at: number
  images?: readonly AssistantImageRef[]
  modelLabel?: string
  snapshot?: WorkbenchSnapshot
  actions?: readonly AssistantAction[]
  /** There was no answer; what was asked can be sent again. */
  error?: true
  retryQuestion?: string
  retryImages?: readonly AssistantImageRef[]
  /** It may have been done all the same, and nobody has looked at the tasks since. */
  mayBeDone?: true
}

export const assistantMessagesKept = 30
const assistantMessageMaxChars = 12_000
const mostActions = 25
const longest = { actionDetail: 120, actionLabel: 48, fileId: 256, imageName: 120, retryQuestion: 2000 }

/** In UTF-16 units, the "…" included; a character is never halved. */
const clipWithEllipsis = (text: string, max: number) =>
  text.length <= max ? text : `${cutToUnits(text, max - 1)}…`

/** Two copies of a conversation as one: what only `others` has stands behind what it followed there. */
export function joinMessages(own: readonly AssistantMessage[], others: readonly AssistantMessage[]) {
  const joined = [...own]
  for (const [index, message] of others.entries()) {
    if (joined.some(({ id }) => id === message.id)) continue
    const before = others[index - 1]?.id
    joined.splice(joined.findIndex(({ id }) => id === before) + 1, 0, message)
  }
  return joined.slice(-assistantMessagesKept)
}

let assistantMessageSeq = 0
export const messageId = (kind: 'a' | 'e' | 'u', at: number) => `${kind}-${at}-${++assistantMessageSeq}`

/** Without the addresses that hold for this page alone. */
function sanitizeAssistantImages(list: unknown): AssistantImageRef[] {
  const images = new Map<string, AssistantImageRef>()
  for (const value of Array.isArray(list) ? list.slice(0, workbenchAskMaxImages) : []) {
    if (!isRecord(value) || typeof value.fileId !== 'string') continue
    const fileId = value.fileId.trim()
    if (!fileId || fileId.length > longest.fileId || images.has(fileId)) continue
    const name = typeof value.name === 'string' ? value.name.trim() : ''
    images.set(fileId, { fileId, name: clipWithEllipsis(name, longest.imageName) || 'image' })
  }
  return [...images.values()]
}

const filledImages = (list: unknown) => {
  const images = sanitizeAssistantImages(list)
  return images.length > 0 ? images : undefined
}

function readAction(value: unknown): AssistantAction | undefined {
  const action = readAssistantAction(value)
  return (
    action &&
    definedFields({
      ...action,
      label: clipWithEllipsis(action.label, longest.actionLabel),
      detail: action.detail && clipWithEllipsis(action.detail, longest.actionDetail),
    })
  )
}

/** A message as it lies on the phone, and as it is read from there. */
export function sanitizeAssistantMessage(value: unknown): AssistantMessage | undefined {
  if (!isRecord(value) || typeof value.text !== 'string') return undefined
  const { role, text } = value
  if (role !== 'user' && role !== 'assistant') return undefined
  const images = filledImages(value.images)
  if (isBlank(text) && !(role === 'user' && images)) return undefined
  const actions = readRows(Array.isArray(value.actions) && value.actions.slice(0, mostActions), readAction)
  const retryQuestion =
    typeof value.retryQuestion === 'string'
      ? clipWithEllipsis(value.retryQuestion, longest.retryQuestion)
      : undefined
  return definedFields({
    id: filledText(value.id) ?? `m-${++assistantMessageSeq}`,
    role,
    text: clipWithEllipsis(text, assistantMessageMaxChars),
    at: finiteNumber(value.at) ?? Date.now(),
    images,
    modelLabel: filledText(value.modelLabel),
    snapshot: readWorkbenchSnapshot(value.snapshot),
    actions: actions.length > 0 ? actions : undefined,
    error: value.error === true ? (true as const) : undefined,
    retryQuestion,
    retryImages: filledImages(value.retryImages),
    mayBeDone: value.mayBeDone === true ? (true as const) : undefined,
  })
}
