/*
 * Makes the service and preview methods available as one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { serviceMethods } from './methods.ts'

export const programs: Subject = {
  methods: [serviceMethods],
}
