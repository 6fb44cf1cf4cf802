import { isRecord } from '#shared/records.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import type { ConversationCoordinator } from '../chat/ConversationCoordinator.ts'
import type { AnsweredTurn } from './NextMessage.ts'
import {
  type SuggestionContext,
  type SuggestionMessage,
  suggestionContext,
  suggestionLimits,
  withoutSecrets,
} from './suggestionContext.ts'

const longestScope = 240
/** So often a computer is asked that can't say yet. */
const mostAsks = 7

type Conversation = Pick<ConversationCoordinator, 'binding' | 'run' | 'transcript'>

const suggestionScopeKey = (host: string, kind: 'code' | 'workspace' | 'colleague', sessionId: string) =>
  JSON.stringify([host, kind, sessionId])

/** The last turn of a conversation, as far as a next message can be guessed from it. */
export class ConversationTurn {
  readonly #asks = { turn: '', count: 0 }

  constructor(private readonly chat: Conversation) {}

  /** The reply that can be answered; nothing while the assistant works or waits for something. */
  current(): AnsweredTurn | undefined {
    const { binding, run, transcript } = this.chat
    // What is done on a phone stays between it and its computer.
    if (binding.isPhone) return undefined
    const { running, asks } = run.snapshot()
    const { messages, record } = transcript.snapshot()
    const last = messages.at(-1)
    if (running || asks.permission || asks.question || last?.role !== 'assistant') return undefined
    if (binding.isCloudHost && !binding.ctl.boundCloudCurrent) return undefined
    const isColleague = Boolean(record?.colleague || record?.colleagueId)
    const scope = suggestionScopeKey(binding.hostScope, isColleague ? 'colleague' : binding.world, binding.id)
    return countCodePoints(scope) <= longestScope ? { scope, turn: last.id } : undefined
  }

  /** From what the phone has, or else from the computer, which has all of the turn. */
  async context(turn: string): Promise<SuggestionContext | undefined> {
    const { messages, msgOffset } = this.chat.transcript.snapshot()
    const own = suggestionContext(messages)
    if (own || msgOffset === 0 || !isFinished(messages.at(-1))) return own
    if (this.#asks.turn !== turn) Object.assign(this.#asks, { turn, count: 0 })
    if (++this.#asks.count > mostAsks) return undefined
    const { binding } = this.chat
    const request = { id: binding.id, world: binding.world, turnId: turn }
    return validateSuggestionContext(await binding.hostCommand('sessions.suggestionContext', request), turn)
  }
}

function isFinished(message: SessionMessage | undefined) {
  if (message?.role !== 'assistant' || message.content.some(({ type }) => type === 'tool_use')) return false
  const { deliveryUnread, runStop, runOutcome, hidden, wireOnly, unattended, displayOnly } = message
  const isBroken = runStop || runOutcome?.error || runOutcome?.aborted
  return !(deliveryUnread || isBroken || hidden || wireOnly || unattended || displayOnly)
}

/** What a computer sent to guess from, if it is what was asked for. */
export function validateSuggestionContext(reply: unknown, turnId: string): SuggestionContext | undefined {
  if (!isRecord(reply) || reply.turnId !== turnId || !Array.isArray(reply.messages)) return undefined
  const messages = reply.messages.flatMap((message): SuggestionMessage[] => {
    const { role, content }: Record<string, unknown> = isRecord(message) ? message : {}
    return (role === 'user' || role === 'assistant') && typeof content === 'string'
      ? [{ role, content: withoutSecrets(content) }]
      : []
  })
  const length = messages.reduce((sum, { content }) => sum + countCodePoints(content), 0)
  const isWhole = messages.length === reply.messages.length && messages.length <= suggestionLimits.messages
  const isTurn = messages.some(({ role }) => role === 'user') && messages.at(-1)?.role === 'assistant'
  return isWhole && isTurn && length <= suggestionLimits.characters ? { turnId, messages } : undefined
}
