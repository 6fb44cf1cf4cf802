import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import type { ParticipantRef } from '../records/fields.ts'

/** Whether something may go to these people: before an AI gets it, the user has to agree to that. */
export const mayReach = async (people: readonly ParticipantRef[]) =>
  !people.some(({ kind }) => kind === 'ai') || ensureAiConsent()
