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
  /** How many it was given, those that went with their page included. */
  imageCount?: number
  /** It is being sent. */
  isOnItsWay?: boolean
}

/** Half-written answers by the id of their question: whatever takes the form away, they are there when it is back. */
export const answerDrafts = new KeptDrafts<AnswerDraft>({
  storage: keyValue,
  key: 'tovra.answerDrafts',
  read: (value) => {
    const { selected, typed, imageCount } = isRecord(value) ? value : {}
    if (!Array.isArray(selected) || typeof typed !== 'string') return undefined
    return {
      selected: selected.filter((choice) => typeof choice === 'string'),
      typed,
      ...(typeof imageCount === 'number' && { imageCount }),
    }
  },
  clean: ({ selected, typed, imageCount }) => ({
    selected,
    typed: redactMailCredentials(typed),
    ...(imageCount && { imageCount }),
  }),
})

/** How many of its pictures went with their page, as when a phone ends the app. */
const lostImages = ({ images = [], imageCount = 0 }: AnswerDraft) => Math.max(0, imageCount - images.length)

export const hasLostImages = (draft: AnswerDraft) => lostImages(draft) > 0

export const withImages = (draft: AnswerDraft, images: readonly ImagePart[]): AnswerDraft => ({
  ...draft,
  images,
  imageCount: images.length + lostImages(draft),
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
