import type { AskedQuestion } from '#attention/answer/QuestionsSheet.tsx'
import { filledText, isRecord, readRows, trimmedText } from '#shared/records.ts'
import type { ClaudePermissionRequest } from './claudeEvents.ts'

/** What a request asks the user; none when it only wants leave for a tool. */
export function claudeQuestionsOf({
  rawToolName,
  input,
}: Pick<ClaudePermissionRequest, 'rawToolName' | 'input'>) {
  return rawToolName === 'AskUserQuestion' ? readRows(input.questions, readQuestion) : []
}

function readQuestion(value: unknown): AskedQuestion | undefined {
  if (!isRecord(value) || !trimmedText(value.question)) return undefined
  const options = readRows(value.options, readOption)
  if (options.length === 0) return undefined
  const header = filledText(value.header)
  return {
    question: String(value.question),
    ...(header && { header }),
    multiSelect: value.multiSelect === true,
    options,
  }
}

function readOption(value: unknown) {
  if (!isRecord(value) || typeof value.label !== 'string') return undefined
  const description = filledText(value.description)
  return { label: value.label, ...(description && { description }) }
}

export const unansweredText = 'The user did not answer the questions.'

/** The answer as the agent takes it: the chosen labels of each question, in their order. */
export function answeredText(questions: readonly AskedQuestion[], chosen: readonly (readonly string[])[]) {
  const answers = questions.map(
    ({ question }, index) => `"${question}"="${(chosen[index] ?? []).join(', ')}"`,
  )
  return `Your questions have been answered: ${answers.join(', ')}. You can now continue with these answers in mind.`
}
