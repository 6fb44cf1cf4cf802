import type { Subject } from '../../core/subject.ts'
import { workbenchEndpoints } from './endpoints.ts'

export const workbench: Subject = {
  endpoints: [workbenchEndpoints],
}
