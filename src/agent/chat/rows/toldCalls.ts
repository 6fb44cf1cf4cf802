import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'

/** The tool calls whose results tell everything again: what the assistant did about a phone call. */
export const toldCallsIn = (messages: readonly SessionMessage[]): ReadonlySet<string> =>
  new Set(
    messages.flatMap(({ content }) =>
      content.flatMap((part) =>
        part.type === 'tool_result' && part.details?.kind === 'outbound-call-action' ? part.toolUseId : [],
      ),
    ),
  )

const shortened = new WeakMap<SessionMessage, SessionMessage>()

/** The message without those calls: the same object each time, for another one would be drawn again. */
export function withoutToldCalls(message: SessionMessage, told: ReadonlySet<string>): SessionMessage {
  const content = message.content.filter((part) => !(part.type === 'tool_use' && told.has(part.id)))
  if (content.length === message.content.length) return message
  const known = shortened.get(message)
  if (known?.content.length === content.length) return known
  const shorter = { ...message, content }
  shortened.set(message, shorter)
  return shorter
}
