import type { Subject } from '../../core/subject.ts'
import { organisationEndpoints } from './endpoints.ts'

export const organisations: Subject = {
  endpoints: [organisationEndpoints],
}
