/*
 * Offers the knowledge methods to the sandbox as one subject.
 */
import type { Subject } from '../../core/subject.ts'
import { knowledgeMethods } from './methods.ts'

export const knowledge: Subject = {
  methods: [knowledgeMethods],
}
