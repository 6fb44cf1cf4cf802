import type { Subject } from '../../core/subject.ts'
import { driveEndpoints } from './endpoints.ts'

export const drive: Subject = {
  endpoints: [driveEndpoints],
}
