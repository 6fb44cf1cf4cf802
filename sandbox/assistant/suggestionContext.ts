import type { Session } from './session.ts'

const mostMessages = 12
const mostCharacters = 6000 / mostMessages

/** The end of a conversation, short enough to guess from it what the user writes next. */
export function suggestionContext({ messages, run }: Session, turnId: string) {
  if (run || messages.at(-1)?.id !== turnId) return null
  const said = messages.flatMap(({ role, content, runStop }) => {
    const words = content
      .flatMap((part) => (part.type === 'text' && !part.hidden ? [part.text] : []))
      .join('\n')
    return role === 'tool' || runStop || !words
      ? []
      : [{ role, content: [...words].slice(-mostCharacters).join('') }]
  })
  return said.at(-1)?.role === 'assistant' ? { turnId, messages: said.slice(-mostMessages) } : null
}
