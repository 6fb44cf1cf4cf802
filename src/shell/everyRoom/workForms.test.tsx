import { playForms } from './testPlayedForms.ts'
import { workForms } from './testWorkForms.tsx'

playForms(workForms)
