import { Store } from '#shared/Store.ts'

/** One command to the computer whose assistant is meant. */
export type AskAssistant = (method: string, params: object) => Promise<unknown>

/** What the computer says of one thing: nothing until it has answered, null when it can't tell. */
export class AssistantAnswer<Value> extends Store<{ value?: Value | null }> {
  #asked = 0

  constructor(private readonly ask: () => Promise<Value | undefined>) {
    super({})
  }

  /** What was known before stays when it can't be asked for again. */
  load = async () => {
    const asked = ++this.#asked
    const value = await this.ask().catch(() => undefined)
    if (asked === this.#asked) this.change({ value: value ?? this.snapshot().value ?? null })
  }
}
