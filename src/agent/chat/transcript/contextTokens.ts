/*
 * Works out how many tokens the model reads, from reported usage where there is any and otherwise
 * from the length of the loaded messages. The live usage goes before the newest message that
 * carries a usable count.
 */
import type { SessionMessage, SessionMessagePart, TokenUsage } from '#shared/transcript/sessionMessages.ts'

const charactersPerToken = 3.5

const inputTokens = (usage: TokenUsage | undefined) => {
  const tokens = usage?.inputTokens
  // Zero counts as not told, so the search goes on to the next source.
  return typeof tokens === 'number' && tokens > 0 ? tokens : undefined
}

/** How much the model reads with each answer; a guess from the loaded messages when nobody told it. */
export function contextTokensUsed(
  messages: readonly SessionMessage[],
  liveUsage: TokenUsage | undefined,
): { tokens: number; isEstimate: boolean } {
  const told =
    inputTokens(liveUsage) ?? inputTokens(messages.findLast(({ usage }) => inputTokens(usage))?.usage)
  if (told !== undefined) return { tokens: told, isEstimate: false }
  const characters = messages.flatMap(({ content }) => content).reduce((sum, part) => sum + lengthOf(part), 0)
  // Rounded up: 8 characters give 2.29, so 3 tokens.
  return { tokens: Math.ceil(characters / charactersPerToken), isEstimate: true }
}

function lengthOf(part: SessionMessagePart) {
  switch (part.type) {
    case 'text':
      return part.text.length
    case 'tool_use':
      return JSON.stringify(part.input).length
    case 'tool_result':
      return part.content.length
    default:
      return 0
  }
}
