import { vi } from 'vitest'
import { aiConsentStore } from './aiConsent.ts'

/** From now on the test's user has agreed to the use of AI, or hasn't. */
export const agreeToAi = (accepted = true) =>
  vi.spyOn(aiConsentStore, 'snapshot').mockReturnValue({ accepted, version: '', account: '' })
