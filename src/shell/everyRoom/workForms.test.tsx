/*
 * Plays all `workForms` through `playForms`, after `agreeToAi` has run.
 */
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { playForms } from './testPlayedForms.ts'
import { workForms } from './testWorkForms.tsx'

agreeToAi()

playForms(workForms)
