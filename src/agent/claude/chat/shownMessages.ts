import type { ClaudeMessage } from '../claudeSession.ts'
import { isAllToolSteps } from './toolSteps.ts'

const isSteps = ({ role, kind, images, text }: ClaudeMessage) =>
  role === 'assistant' && !kind && !images && isAllToolSteps(text)

const isSame = (a: ClaudeMessage, b: ClaudeMessage | undefined) =>
  b !== undefined &&
  a.id === b.id &&
  a.text === b.text &&
  a.kind === b.kind &&
  a.taskStatus === b.taskStatus &&
  a.taskLabel === b.taskLabel &&
  a.images?.length === b.images?.length

/**
 * The transcript as it is drawn: steps that follow each other are one entry, and whatever stays as it was `before` is
 * the same object, so that it isn't drawn again.
 */
export function shownMessages(messages: readonly ClaudeMessage[], before: readonly ClaudeMessage[]) {
  const joined: ClaudeMessage[] = []
  for (const message of messages) {
    const last = joined.at(-1)
    if (last && isSteps(last) && isSteps(message))
      joined[joined.length - 1] = { ...last, text: `${last.text}\n${message.text}` }
    else joined.push(message)
  }
  return joined.map((message, at) => (isSame(message, before[at]) ? before[at]! : message))
}
