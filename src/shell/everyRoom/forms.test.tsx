import { accountForms } from './testAccountForms.tsx'
import { forms } from './testForms.tsx'
import { playForms } from './testPlayedForms.ts'

playForms({ ...accountForms, ...forms })
