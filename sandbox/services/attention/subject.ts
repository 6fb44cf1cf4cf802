import type { Subject } from '../../core/subject.ts'
import { attentionEndpoints } from './endpoints.ts'
import { attentionMethods } from './methods.ts'

export const attention: Subject = {
  endpoints: [attentionEndpoints],
  methods: [attentionMethods],
}
