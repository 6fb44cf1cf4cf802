import type { Subject } from '../../core/subject.ts'
import { memoryMethods } from './methods.ts'

export const memory: Subject = {
  methods: [memoryMethods],
}
