/*
 * Gathers what a speech model is told before a call from the memories, the persona and the
 * session's messages. `spokenTurns` first boils the messages down to pairs of question and answer.
 * `briefingOf` then picks one of three shapes: for a colleague, for a code session, or for the
 * workspace, which alone carries the persona.
 */
import type { SessionMessage } from '../../../assistant/messages.ts'
import type { Session } from '../../../assistant/session.ts'
import type { Computer } from '../../../computer/computer.ts'
import { colleaguesOf } from '../../colleagues/state.ts'
import { mindOf } from '../../memory/methods.ts'

/**
 * Must stay even, or the cut would begin with an answer and `own` would count half a pair.
 */
const mostTurns = 40
const longestTurn = 220
const longestPersona = 2000

interface SpokenTurn {
  role: 'user' | 'assistant'
  text: string
}

/** What the speech model should know before a call: who it is, what was said, and what is remembered. */
export function briefingOf(computer: Computer, session: Session) {
  const { memories, persona } = mindOf(computer)
  const history = spokenTurns(session.messages)
  const counts = { own: history.length / 2, omitted: 0, unreadable: 0 }
  const background = memories.map(({ text }) => `- ${text}`).join('\n')
  const briefing = { v: 1, background, history }
  const colleague = colleaguesOf(computer).find(({ sessionId }) => sessionId === session.id)
  // A session may name a colleague that isn't in the list; its identity is then reported as
  // missing.
  if (colleague || session.colleagueId)
    return { ...briefing, facts: { ...counts, ...(!colleague && { identity: 'missing' }) } }
  const recalled = { ...counts, recalled: memories.length }
  if (session.world === 'code') return { ...briefing, basis: 'recall', facts: recalled }
  // Exactly 2000 characters are still "ok"; 2001 are "truncated", in step with the `slice` below.
  const state = !persona.trim() ? 'empty' : persona.length > longestPersona ? 'truncated' : 'ok'
  return {
    ...briefing,
    basis: 'recall',
    world: 'workspace',
    ...(persona.trim() && { persona: persona.slice(0, longestPersona) }),
    facts: { ...recalled, persona: state },
  }
}

/** Question and answer by turns, the newest last. */
function spokenTurns(messages: readonly SessionMessage[]) {
  const turns: SpokenTurn[] = []
  for (const { role, content } of messages) {
    const text = content
      .flatMap((part) => (part.type === 'text' && !part.hidden ? [part.text] : []))
      .join(' ')
    if (role === 'tool' || !text.trim()) continue
    const turn = { role, text: [...text.replace(/\s+/g, ' ').trim()].slice(0, longestTurn).join('') }
    // Of several turns by the same role the last one stands: user A, user B, assistant C,
    // assistant D become B and D.
    if (turns.at(-1)?.role === role) turns.pop()
    if (role === 'user' || turns.length > 0) turns.push(turn)
  }
  // A question without an answer is dropped, so the number of turns is even.
  if (turns.at(-1)?.role === 'user') turns.pop()
  return turns.slice(-mostTurns)
}
