import { filledText, textOf } from '#shared/records.ts'
import type { TopChatStreamEvent } from './readChatStream.ts'

export interface LiveReplyView {
  liveText: string
  liveReasoning: string
  /** What a tool does for the reply right now. */
  tool?: 'drawing' | 'other' | undefined
}

type Event = TopChatStreamEvent['event']

/** The reply that is being written, as far as it has come. */
export class LiveReply {
  #text = ''
  #reasoning = ''
  /** The names of the tools at work, by the ids of their calls. */
  readonly #tools = new Map<string, string>()
  #hasUsedTool = false

  get view(): LiveReplyView {
    const names = [...this.#tools.values()]
    return {
      liveText: this.#text,
      liveReasoning: this.#reasoning,
      tool: names.includes('generate_image') ? 'drawing' : names.length > 0 ? 'other' : undefined,
    }
  }

  clear() {
    this.#text = ''
    this.#reasoning = ''
    this.clearTools()
  }

  clearTools() {
    this.#tools.clear()
    this.#hasUsedTool = false
  }

  /** Whether the event was one that adds to the reply. */
  take(event: Event): boolean {
    switch (event.type) {
      case 'text-delta':
        this.#text += textOf(event.text)
        return true
      case 'think-delta':
        if (this.#reasoning && this.#hasUsedTool) this.#reasoning += '\n\n'
        this.#reasoning += textOf(event.text)
        this.#hasUsedTool = false
        return true
      case 'tool-start':
        this.#hasUsedTool = true
        this.#tools.set(
          filledText(event.id) ?? `t${this.#tools.size}`,
          filledText(event.name) ?? filledText(event.tool) ?? 'tool',
        )
        return true
      case 'tool-end':
        this.#endTool(event)
        return true
      default:
        return false
    }
  }

  /** One that the event doesn't tell apart is the first of that name, else the first of all. */
  #endTool({ id, toolUseId, name }: Event) {
    const call = filledText(id) ?? filledText(toolUseId) ?? ''
    const running = [...this.#tools]
    const ended = this.#tools.has(call)
      ? call
      : (running.find(([, tool]) => !name || tool === name) ?? running[0])?.[0]
    if (ended !== undefined) this.#tools.delete(ended)
  }
}
