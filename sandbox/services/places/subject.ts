/*
 * Registers the place endpoints, without orders or a start step.
 */
import type { Subject } from '../../core/subject.ts'
import { placeEndpoints } from './endpoints.ts'

export const places: Subject = {
  endpoints: [placeEndpoints],
}
