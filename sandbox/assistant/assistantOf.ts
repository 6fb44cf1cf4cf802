/*
 * Makes the assistant that belongs to a computer, with answer as its way of replying.
 */
import type { Computer } from '../computer/computer.ts'
import { stateOf } from '../core/stateOf.ts'
import { Assistant } from './assistant.ts'
import { answer } from './replies/answer.ts'

export const assistantOf = stateOf((computer: Computer) => new Assistant(computer, answer))
