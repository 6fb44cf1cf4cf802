/*
 * Offers the suggestion endpoints as a subject of the sandbox.
 */
import type { Subject } from '../../core/subject.ts'
import { suggestionEndpoints } from './endpoints.ts'

export const suggestions: Subject = {
  endpoints: [suggestionEndpoints],
}
