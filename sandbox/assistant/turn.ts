import { randomUUID } from 'node:crypto'
import type { Assistant } from './assistant.ts'
import type { RunEvent } from './events.ts'
import type {
  SessionMessage,
  SessionMessagePart,
  ToolResult,
  ToolResultPart,
  ToolUsePart,
} from './messages.ts'
import type { Run } from './run.ts'
import type { Session } from './session.ts'
import { tokensOf } from './tokens.ts'

const firstTokenMs = 650
const argumentsMs = 280
const toolMs = 700
/** What the instructions of an assistant weigh before anybody said a word. */
const instructionTokens = 7200

export type Outcome = string | Omit<ToolResult, 'toolUseId' | 'toolName'>

export interface ToolCall {
  name: string
  input: Record<string, unknown>
  /** Shown while the tool works, piece by piece; stands in front of its result. */
  prints?: string[]
  takesMs?: number
  /** Work that ends with a result of its own: to ask somebody, for instance. */
  result?: Outcome | (() => Promise<Outcome>)
}

interface Draft {
  id: string
  startedAt: number
  firstAt?: number
  lastAt?: number
  tokens: number
  parts: SessionMessagePart[]
}

/** One turn as the assistant lives it: it thinks, speaks and uses tools, and all of it reaches the phones. */
export class Turn {
  /** The message being written. */
  #draft?: Draft
  /** The tools of the present step, and the results that came so far. */
  #calls: ToolUsePart[] = []
  #results: ToolResultPart[] = []
  #owedMs = 0
  /** Messages that the user sent meanwhile and that want an answer before the turn ends. */
  readonly unanswered: string[] = []

  constructor(
    readonly assistant: Assistant,
    readonly session: Session,
    private readonly run: Run,
    /** The user writes Chinese. */
    readonly isChinese: boolean,
  ) {
    run.soFar = () => this.#soFar()
  }

  /** The one of two texts that the user reads. */
  text(zh: string, en: string) {
    return this.isChinese ? zh : en
  }

  say = (text: string) => this.#write('text', text)
  think = (text: string) => this.#write('reasoning', text)

  wait(ms: number) {
    return this.run.unlessStopped(this.assistant.computer.clock.wait(ms))
  }

  /** A wait before the next words, as when the model is busy. */
  async hesitate(ms: number) {
    await this.#open()
    await this.wait(ms)
  }

  emit(event: RunEvent) {
    this.run.emit(event)
  }

  /** Calls tools, one after the other, and gives back what they answered. */
  async use(...calls: ToolCall[]) {
    const { parts } = await this.#open()
    for (const { name, input } of calls) {
      const id = `tool-${randomUUID().slice(0, 8)}`
      this.emit({ type: 'tool-call-start', id, name })
      await this.wait(argumentsMs)
      parts.push({ type: 'tool_use', id, name, input })
      this.emit({ type: 'tool-call', block: { id, name, input } })
    }
    const uses = parts.filter((part) => part.type === 'tool_use')
    this.#close()
    this.#calls = uses
    this.#results = []
    for (const [i, call] of calls.entries()) await this.#work(uses[i]!, call)
    const results = this.#settleTools()
    this.assistant.changed(this.session)
    this.#readMessages()
    return results.map(({ content }) => content)
  }

  async ask(question: object) {
    return this.assistant.asks.ask('question', question, this.session)
  }

  /** Asks for consent unless the user gave it before; remembers how far it goes. */
  async mayUse(tool: string, request: object) {
    const { asks, allowedTools } = this.assistant
    if (allowedTools.has(tool) || this.session.allowedTools.has(tool)) return true
    const { behavior, scope } = await asks.ask('permission', { toolName: tool, ...request }, this.session)
    if (behavior === 'allow' && scope === 'session') this.session.allowedTools.add(tool)
    if (behavior === 'allow' && scope === 'always') allowedTools.add(tool)
    return behavior === 'allow'
  }

  finish() {
    this.#close()
    this.#readMessages()
  }

  /** Keeps what was written and done so far, though the turn ends here. */
  breakOff(lastWords?: string) {
    const draft = this.#draft
    if (draft) draft.parts = draft.parts.filter(({ type }) => type !== 'tool_use')
    if (lastWords) {
      const { parts } = draft ?? this.#newDraft()
      const last = parts.at(-1)
      if (last?.type === 'text') last.text += `\n\n${lastWords}`
      else parts.push({ type: 'text', text: lastWords })
    }
    if (this.#draft && this.#draft.parts.length > 0) this.session.append(this.#written(this.#draft))
    this.#draft = undefined
    for (const { id, name } of this.#calls.slice(this.#results.length))
      this.#results.push({
        type: 'tool_result',
        toolUseId: id,
        toolName: name,
        content: this.text('已中断', 'Interrupted'),
        isError: true,
      })
    this.#settleTools()
  }

  async #write(type: 'text' | 'reasoning', text: string) {
    const draft = await this.#open()
    const last = draft.parts.at(-1)
    const part = last?.type === type ? last : { type, text: '' }
    if (part !== last) draft.parts.push(part)
    for (const token of tokensOf(text)) {
      await this.#pace(draft.tokens)
      draft.lastAt = this.#now()
      draft.firstAt ??= draft.lastAt
      draft.tokens++
      part.text += token
      this.emit({ type: `${type}-delta`, text: token })
    }
  }

  /** 40 to 80 tokens a second, now faster, now slower. */
  async #pace(position: number) {
    const { clock } = this.assistant.computer
    this.#owedMs += 1000 / (60 + 20 * Math.sin(position / 40))
    if (this.#owedMs / clock.speed < 4) return
    const owed = this.#owedMs
    this.#owedMs = 0
    await this.wait(owed)
  }

  async #work(use: ToolUsePart, { prints = [], takesMs = toolMs, result = '' }: ToolCall) {
    for (const chunk of prints) {
      await this.wait(takesMs / prints.length)
      this.emit({ type: 'tool-output', toolUseId: use.id, chunk })
    }
    if (prints.length === 0) await this.wait(takesMs)
    const outcome = typeof result === 'function' ? await result() : result
    const fields = typeof outcome === 'string' ? { content: outcome } : outcome
    const whole = {
      toolUseId: use.id,
      toolName: use.name,
      ...fields,
      content: prints.join('') + fields.content,
    }
    this.#results.push({ type: 'tool_result', ...whole })
    this.emit({ type: 'tool-result', result: whole })
  }

  #settleTools() {
    const results = this.#results
    this.#calls = []
    this.#results = []
    if (results.length > 0)
      this.session.append({ id: randomUUID(), role: 'tool', content: results, createdAt: this.#now() })
    return results
  }

  async #open() {
    if (this.#draft) return this.#draft
    const draft = this.#newDraft()
    this.emit({ type: 'message-start', messageId: draft.id, startedAt: draft.startedAt })
    await this.wait(firstTokenMs)
    return draft
  }

  #newDraft() {
    this.#draft = { id: randomUUID(), startedAt: this.#now(), tokens: 0, parts: [] }
    return this.#draft
  }

  #close() {
    const draft = this.#draft
    this.#draft = undefined
    if (!draft?.parts.length) return
    const message = this.#written(draft)
    this.session.append(message)
    this.emit({ type: 'message-stop', message })
  }

  #written({ id, startedAt, firstAt, lastAt, tokens, parts }: Draft): SessionMessage {
    return {
      id,
      role: 'assistant',
      content: parts,
      createdAt: startedAt,
      model: this.session.model.model,
      usage: { inputTokens: contextTokens(this.session), outputTokens: tokens },
      ...(firstAt && lastAt && { outputTiming: { firstAt, lastAt } }),
    }
  }

  /** Takes in what the user sent since the last step. */
  #readMessages() {
    for (const queued of this.session.queue.takeOffered()) {
      const message = { ...this.assistant.messageOf(queued), insertedMidRun: true }
      this.session.append(message)
      this.emit({ type: 'user-inserted', message })
      this.unanswered.push(queued.text)
    }
  }

  /**
   * The message being written from its start, the tools at work and the open requests. Nobody tells a phone that
   * it may have kept a part of that message. All that came before stands in the transcript.
   */
  #soFar(): RunEvent[] {
    const draft = this.#draft
    const events: RunEvent[] = []
    if (draft) {
      events.push({ type: 'message-start', messageId: draft.id, startedAt: draft.startedAt })
      for (const part of draft.parts) {
        if (part.type === 'text') events.push({ type: 'text-delta', text: part.text })
        if (part.type === 'reasoning') events.push({ type: 'reasoning-delta', text: part.text })
        if (part.type === 'tool_use') events.push(...callEvents(part))
      }
    }
    events.push(...this.#calls.flatMap(callEvents))
    for (const { type: _, ...result } of this.#results) events.push({ type: 'tool-result', result })
    return [...events, ...this.assistant.asks.openIn(this.run.id)]
  }

  #now() {
    return this.assistant.computer.clock.now()
  }
}

const callEvents = ({ id, name, input }: ToolUsePart): RunEvent[] => [
  { type: 'tool-call-start', id, name },
  { type: 'tool-call', block: { id, name, input } },
]

/** About what a model has to read of this conversation: all since it was summed up. */
export function contextTokens({ messages }: Session) {
  const summary = messages.findLastIndex(({ content }) =>
    content.some((part) => part.type === 'text' && part.text.startsWith('This session is being continued')),
  )
  const read = messages.slice(Math.max(0, summary)).map(({ content }) => content)
  return instructionTokens + Math.ceil(JSON.stringify(read, withoutPictures).length / 3)
}

/** A model reads a picture, not its letters. */
const withoutPictures = (key: string, value: unknown) => (key === 'dataBase64' ? '' : value)
