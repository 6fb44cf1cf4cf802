import { keyValue } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { redactMailCredentials } from '#shared/mail/credentialRedaction.ts'
import { isRecord } from '#shared/records.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'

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

export const forgetAnswerDrafts = () => answerDrafts.forget()
