import { oneOf, optional } from '../core/shape.ts'
import type { World } from '../core/world.ts'
import type { Computer } from './computer.ts'

/** One command that the phone sent to a computer, already decrypted. */
export interface Call {
  id: string
  method: string
  params: Record<string, unknown>
  /** The raw bytes that came along, when the command was a binary frame. */
  bytes?: Uint8Array
  computer: Computer
  /** Whom the computer reaches through the relay: other people, their computers and the chats. */
  sandbox: World
  /** Sends one event of a stream back to whoever called. */
  emit(event: Record<string, unknown>): void
}

/** Which of the computer's two sides a command is about. */
export const world = optional(oneOf('code', 'workspace'))

/** Answers with the result; a `Refusal` becomes the computer's own error, a `stream` ends with "done". */
export type Method = (call: Call) => unknown
export type Methods = Record<string, Method>

/** The computer's own refusal, told to the phone by its text. */
export class Refusal extends Error {}

/** A result that carries raw bytes beside its fields. */
export class BytesResult {
  constructor(
    readonly result: Record<string, unknown>,
    readonly bytes: Uint8Array,
  ) {}
}

/** What a streaming method returns when nothing but its end is left to tell. */
export const streamEnd = Symbol('stream end')
