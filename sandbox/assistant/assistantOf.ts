import type { Computer } from '../computer/computer.ts'
import { Assistant } from './assistant.ts'
import { answer } from './replies/answer.ts'

export const assistantOf = (computer: Computer) =>
  computer.area('assistant', () => new Assistant(computer, answer))
