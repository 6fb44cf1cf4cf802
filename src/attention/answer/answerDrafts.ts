import { keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { isRecord } from '#shared/records.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import type { QuestionOption } from './asks.ts'

export interface AnswerDraft {
  selected: readonly string[]
  typed: string
  /** They last as long as the page. */
  images?: readonly ImagePart[]
  /** It is being sent. */
  isOnItsWay?: boolean
}

/** Half-written answers by the id of their question: whatever takes the form away, they are there when it is back. */
export const answerDrafts = new KeptDrafts<AnswerDraft>({
  storage: keyValue,
  key: 'tovra.answerDrafts',
  read: (value) => {
    const { selected, typed } = isRecord(value) ? value : {}
    if (!Array.isArray(selected) || typeof typed !== 'string') return undefined
    return { selected: selected.filter((choice) => typeof choice === 'string'), typed }
  },
  clean: ({ selected, typed }) => ({ selected, typed: redactMailCredentials(typed) }),
})

/** The question may have changed since they were chosen. */
export const stillOffered = (selected: readonly string[], options: readonly QuestionOption[]) =>
  selected.filter((choice) => options.some(({ value }) => value === choice))

const arrivals = new Map<string, Set<Promise<boolean>>>()

/** Pictures are on their way into the answer of a question. */
export function expectPictures(questionId: string, arrival: Promise<boolean>) {
  const all = arrivals.get(questionId) ?? new Set()
  arrivals.set(questionId, all.add(arrival))
  void arrival.finally(() => {
    all.delete(arrival)
    if (all.size === 0) arrivals.delete(questionId)
  })
}

/** Settles once they are there; false when one can't be sent. */
export const picturesArrive = async (questionId: string) =>
  (await Promise.all(arrivals.get(questionId) ?? [])).every(Boolean)

export const forgetAnswerDrafts = () => answerDrafts.forget()
