/*
 * Registers the recap endpoint, without orders or a start step.
 */
import type { Subject } from '../../core/subject.ts'
import { recapEndpoints } from './endpoints.ts'

export const recap: Subject = { endpoints: [recapEndpoints] }
