/*
 * Keeps a list of messages and a clock that starts in the past and moves on with each message.
 * `user`, `reply` and `tools` all end in `#add`, which stamps the message, appends it and returns
 * the object, so calls can be chained. The order of calls is therefore the order of both messages
 * and times.
 */
import type {
  SessionMessage,
  SessionMessagePart,
  ToolResult,
  ToolResultPart,
  ToolUsePart,
} from '../messages.ts'

const minute = 60_000
const tokensPerSecond = 62

type Text = string | SessionMessagePart
/**
 * A result leaves out `toolUseId` and `toolName`, which `tools` fills in from the call.
 */
type Call = [
  name: string,
  input: Record<string, unknown>,
  result: string | Omit<ToolResult, 'toolUseId' | 'toolName'>,
]

const partOf = (text: Text): SessionMessagePart => (typeof text === 'string' ? { type: 'text', text } : text)

/** Writes down a conversation that took place earlier. */
export class Past {
  readonly messages: SessionMessage[] = []

  constructor(
    private readonly id: string,
    private at: number,
  ) {}

  later(minutes: number) {
    this.at += minutes * minute
    return this
  }

  /**
   * `more` is spread last and can add fields such as `runStop` or replace the ones set here.
   */
  user(text: string | SessionMessagePart[], more: Partial<SessionMessage> = {}) {
    const content = typeof text === 'string' ? [partOf(text)] : text
    return this.#add({ role: 'user', content, ...more })
  }

  reply(...texts: Text[]) {
    return this.#reply(texts.map(partOf))
  }

  /** Calls tools; what the assistant said before may stand in the same message. */
  tools(calls: Call[], ...before: Text[]) {
    // The ids are built before anything is added, so the calls of one message share a number:
    // after one earlier message, `notes-search-tool-1-0` and `notes-search-tool-1-1`.
    const uses = calls.map(
      ([name, input], i): ToolUsePart => ({
        type: 'tool_use',
        id: `${this.id}-tool-${this.messages.length}-${i}`,
        name,
        input,
      }),
    )
    const results = calls.map(
      ([toolName, , result], i): ToolResultPart => ({
        type: 'tool_result',
        toolUseId: uses[i]!.id,
        toolName,
        ...(typeof result === 'string' ? { content: result } : result),
      }),
    )
    // The calls must be added before their results, which refer back to them by id.
    this.#reply([...before.map(partOf), ...uses])
    return this.#add({ role: 'tool', content: results })
  }

  #reply(content: SessionMessagePart[]) {
    // An estimate from the length of the JSON: 744 characters give 310 tokens, which at 62 per
    // second take 5000 ms.
    const outputTokens = Math.ceil(JSON.stringify(content).length / 2.4)
    const lastAt = this.at + (outputTokens / tokensPerSecond) * 1000
    return this.#add({
      role: 'assistant',
      content,
      model: 'jade-large-3',
      usage: { inputTokens: 7200 + this.messages.length * 180, outputTokens },
      outputTiming: { firstAt: this.at, lastAt: Math.round(lastAt) },
    })
  }

  #add(message: Pick<SessionMessage, 'role' | 'content'> & Partial<SessionMessage>) {
    // The message is spread last, so an `id` or `createdAt` of its own would win. The clock moves
    // by 24 seconds only after the stamp.
    this.messages.push({ id: `${this.id}-${this.messages.length + 1}`, createdAt: this.at, ...message })
    return this.later(0.4)
  }
}
