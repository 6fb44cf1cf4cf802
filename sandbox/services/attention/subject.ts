import type { Subject } from '../../core/subject.ts'
import { attentionMethods } from './methods.ts'

export const attention: Subject = {
  methods: [attentionMethods],
}
