import type { TranscriptMessage } from './messages.ts'

const emptyOutputTexts = {
  'reasoning-only': {
    retrying: '本次只返回了思考，正在重试…',
    final: '任务已暂停。最后一次请求只返回了思考。',
  },
  empty: {
    retrying: '没有收到正文或工具调用，正在重试…',
    final: '任务已暂停。最后一次请求没有返回正文或工具调用。',
  },
  'output-limit': {
    retrying: '本次达到输出上限，正在重试…',
    final: '任务已暂停。最后一次请求达到输出上限，尚未给出回答。',
  },
  'incomplete-tool': {
    retrying: '工具调用未完整返回，正在重试…',
    final: '任务已暂停。本次工具调用未完整返回，未执行。',
  },
} as const

/** Why a reply had nothing that could be used. */
export type NoOutputReason = keyof typeof emptyOutputTexts

/** Reads the reason off a message, an event of a run or a live run. */
export function emptyOutputKind(record: {
  noOutputReason?: unknown
  kind?: unknown
  reason?: unknown
}): NoOutputReason | undefined {
  const { noOutputReason, kind, reason } = record
  if (typeof noOutputReason === 'string' && Object.hasOwn(emptyOutputTexts, noOutputReason)) {
    return noOutputReason as NoOutputReason
  }
  return kind === 'transient' && reason === 'stream ended without any output' ? 'empty' : undefined
}

export const isEmptyOutputRetry = ({ role, continuationRetry }: TranscriptMessage) =>
  role === 'assistant' && continuationRetry === 'upstream-empty-response'

/** To be translated, like the final notice. */
export const emptyOutputRetryingText = (reason: NoOutputReason): string => emptyOutputTexts[reason].retrying

export const emptyOutputFinalText = (reason: NoOutputReason | undefined): string =>
  reason ? emptyOutputTexts[reason].final : '上游连续返回空响应,重试预算已用尽'

/** Whether the message says that the computer gave up after empty replies. */
export const isRetryExhaustedNotice = (message: TranscriptMessage | undefined, text: string | undefined) =>
  message !== undefined &&
  isEmptyOutputRetry(message) &&
  text === emptyOutputFinalText(emptyOutputKind(message))

export const stripWarningSign = (text: string) => text.replace(/^⚠️\s*/u, '')
