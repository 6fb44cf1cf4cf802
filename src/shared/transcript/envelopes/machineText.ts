import { partText, type TranscriptPart } from '../messages.ts'
import { isTranscriptionNoteLine } from '../transcriptionNotes.ts'

/** Opens the note that a run was cut off. */
export const stopRecordOpening = '[中断记录]'

const summaryOpenings = [
  'This session is being continued from an earlier conversation',
  '[Summary of the earlier conversation',
  '[Earlier conversation history was DROPPED',
]

const startsWithAny = (text: string, openings: readonly string[]) => {
  const start = text.trimStart()
  return openings.some((opening) => start.startsWith(opening))
}

/** What takes the place of older context that was compacted. */
export const isContinuationSummary = (text: string) => startsWithAny(text, summaryOpenings)

const isBatchOfTasks = (text: string) => /^\s*\[\d+ 个后台任务先后完成/.test(text)

export const isBackgroundTaskNotice = (text: string) =>
  startsWithAny(text, ['[后台任务完成]', '[后台任务失败]']) || isBatchOfTasks(text)

/** Whether the text tells of something in the background and is no word of the user. */
export const isBackgroundNoticeText = (text: string) =>
  isBackgroundTaskNotice(text) ||
  startsWithAny(text, ['[后台进程退出]', '[自动代码审查]']) ||
  /^\s*(?:✅\s*后台任务完成|❌\s*后台任务失败)/.test(text)

/** Whether the list lays a text out as one from the background; it also takes either sign with either outcome. */
export const isBackgroundNotice = (text: string) =>
  isBatchOfTasks(text) ||
  startsWithAny(text, [
    '[自动代码审查]',
    '[后台任务完成]',
    '[后台任务失败]',
    '[后台进程退出]',
    'This session is being continued from an earlier conversation',
  ]) ||
  /^\s*[✅❌]\s*后台任务(?:完成|失败)/u.test(text)

const isPhoneTaskCheck = (text: string) => /^\s*\[手机持续任务 [0-9a-f-]{36}，第\d+次检查\]/.test(text)

/** What computers insert for the model alone. */
const isModelNote = (text: string) =>
  startsWithAny(text, [stopRecordOpening, '[图片已省略', '[Images attached, but the current model']) ||
  /^\s*\[Image \d+ description\]:/.test(text) ||
  isContinuationSummary(text)

/** Whether a user's turn doesn't show the part. */
export function isHiddenTextPart(part: TranscriptPart): boolean {
  const text = partText(part)
  return part.type === 'text' && (part.hidden === true || isPhoneTaskCheck(text) || isModelNote(text))
}

/** Whether the part doesn't count as text in the layout and in previews. */
export function isSuppressedTextPart(part: TranscriptPart): boolean {
  const text = partText(part)
  return (
    part.type === 'text' && (part.hidden === true || isModelNote(text) || opensWithTranscriptionNote(text))
  )
}

const opensWithTranscriptionNote = (text: string) =>
  isTranscriptionNoteLine(text.trimStart().split('\n', 1)[0]!)
