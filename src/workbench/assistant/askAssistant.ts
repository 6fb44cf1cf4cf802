/*
 * Turns what somebody typed and attached into the request for the assistant, and a failure into
 * words to show. cleanQuestion comes first, since assistantAsk takes the question as it is and
 * adds the history and ids. Nothing here keeps state.
 */
import { definedFields } from '#shared/definedFields.ts'
import { workbenchAskMaxImages } from '#shared/results/limits.ts'
import type { AssistantAsk } from '../records/assistant.ts'
import type { WorkbenchTranslate } from '../texts/workbenchTr.ts'
import type { AssistantImageRef, AssistantMessage } from './messages.ts'

export interface AssistantQuestion {
  /** May be empty when there are pictures. */
  text: string
  images?: readonly AssistantImageRef[]
}

/** They only ask, so that each can be asked again at any time. */
export const suggestions = [
  '最近工作台整体进展怎么样？',
  '现在有哪些待审批或卡住的任务？',
  '大家最近产出了哪些最新成果？',
  '把未指派的任务列一下，方便我安排指派',
] as const

export const isSuggested = ({ images = [], text }: AssistantQuestion, tr: WorkbenchTranslate) =>
  images.length === 0 && suggestions.some((suggestion) => tr(suggestion) === text)

/**
 * Counts single messages, so a question and its answer take two of the ten.
 */
const mostBefore = 10

/** The question as it is sent; nothing when there is none. */
export function cleanQuestion({
  text,
  images = [],
}: AssistantQuestion): Required<AssistantQuestion> | undefined {
  // The first picture with an id wins and the order stays.
  const byId = new Map<string, AssistantImageRef>()
  for (const image of images) {
    const fileId = image.fileId.trim()
    if (fileId && !byId.has(fileId))
      byId.set(fileId, { ...image, fileId, name: image.name.trim() || 'image' })
  }
  // Cut only after repeats are gone, so they take no place: with a limit of four, a, b, b, c, d, e
  // gives a, b, c, d.
  const question = { text: text.trim(), images: [...byId.values()].slice(0, workbenchAskMaxImages) }
  return question.text || question.images.length > 0 ? question : undefined
}

/** What was said before, with the pictures told in words. */
function historyOf(messages: readonly AssistantMessage[], locale: string) {
  const told = ({ images = [], role, text }: AssistantMessage) => {
    const names = images.map(({ name }) => name)
    const pictures =
      locale === 'en'
        ? `[Attached ${names.length} image(s): ${names.join(', ')}]`
        : `[附带 ${names.length} 张图片：${names.join('、')}]`
    // A question of pictures alone becomes just the bracketed line, with no empty line before it.
    return { role, text: [text.trim(), names.length > 0 && pictures].filter(Boolean).join('\n') }
  }
  // Failures go before the cut and so use up none of the ten places. The question that failed has
  // no error mark and stays.
  return messages
    .filter(({ error }) => !error)
    .slice(-mostBefore)
    .map(told)
    .filter(({ text }) => text)
}

export function assistantAsk(
  { images, text }: Required<AssistantQuestion>,
  before: readonly AssistantMessage[],
  { locale, workbenchId }: { locale: string; workbenchId: string },
): AssistantAsk {
  return definedFields({
    workbenchId: workbenchId.trim() || undefined,
    question: text,
    history: historyOf(before, locale),
    fileIds: images.length > 0 ? images.map(({ fileId }) => fileId) : undefined,
    locale,
  })
}

/** Why there is no answer, without what only machines read. */
export function assistantErrorText(error: unknown, tr: WorkbenchTranslate) {
  // Null and undefined become empty text, which ends in the general sentence below rather than in
  // the word "undefined".
  const message = error instanceof Error ? error.message : String(error ?? '')
  // The prefix must go first, because the status is looked for only at the very start: "Error: 503
  // Service unavailable" becomes "503 Service unavailable", then "Service unavailable".
  const text = message
    .trim()
    .replace(/^Error:\s*/i, '')
    .replace(/^\d{3}\s+/, '')
    .trim()
  return text || tr('工作台小助手暂时不可用，请稍后重试。')
}
