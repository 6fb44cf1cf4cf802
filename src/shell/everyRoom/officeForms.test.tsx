/*
 * Hands the office forms to playForms, which does the rest.
 */
import { officeForms } from './testOfficeForms.tsx'
import { playForms } from './testPlayedForms.ts'

playForms(officeForms)
