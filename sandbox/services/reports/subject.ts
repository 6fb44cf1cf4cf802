/*
 * Offers the report endpoints as a subject of the sandbox.
 */
import type { Subject } from '../../core/subject.ts'
import { reportEndpoints } from './endpoints.ts'

export const reports: Subject = {
  endpoints: [reportEndpoints],
}
