/*
 * Offers the skill methods as a subject of the sandbox.
 */
import type { Subject } from '../../core/subject.ts'
import { skillMethods } from './methods.ts'

export const skills: Subject = {
  methods: [skillMethods],
}
