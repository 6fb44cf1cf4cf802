import type { Subject } from '../../core/subject.ts'
import { versionEndpoints } from './endpoints.ts'

export const versions: Subject = {
  endpoints: [versionEndpoints],
}
