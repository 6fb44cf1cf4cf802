import type { Turn } from '../turn.ts'

/** Something that the assistant shows when a message asks for it by a simple word. */
export interface Demo {
  words: RegExp
  /** The word to say, and what it brings: for the greeting. */
  zh: [word: string, brings: string]
  en: [word: string, brings: string]
  play(turn: Turn, text: string): Promise<void>
}
