/*
 * Plays the account's forms and the others with AI consent already given.
 */
import { agreeToAi } from '#shared/account/testAiConsent.ts'
import { accountForms } from './testAccountForms.tsx'
import { forms } from './testForms.tsx'
import { playForms } from './testPlayedForms.ts'

agreeToAi()

playForms({ ...accountForms, ...forms })
