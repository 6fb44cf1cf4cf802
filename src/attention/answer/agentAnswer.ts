/** What an AI colleague wants to know before it goes on. */
export interface AgentAsk {
  /** "permission", or a question. */
  kind: string
  /** Several options may be chosen. */
  multi: boolean
  options: readonly string[]
}

export type AgentAnswer =
  { allow: boolean } | { answer: string; answers?: readonly string[]; freeText?: string }

export const choicesAnswer = (answers: readonly string[], freeText: string): AgentAnswer => ({
  answers,
  ...(freeText && { freeText }),
  answer: [answers.join('、'), freeText].filter(Boolean).join('；'),
})
