/*
 * Fetches a conversation page by page and adds each older page in front of what it holds.
 * `loadEarlier` only sets which page is wanted; `load` does the asking, so it can repeat a page
 * that failed. Failures end up in the view and are not thrown.
 */
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import { readMessage } from '#shared/transcript/readMessage.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'

const pageSize = 40

interface ArchivedRecord {
  title: string
  messages: readonly SessionMessage[]
  /** How many older messages there are. */
  msgOffset: number
}

interface View {
  record?: ArchivedRecord
  loading: boolean
  /** Why the last page didn't come. */
  error?: string
}

/** Reads a conversation that was set aside, from its end towards its beginning. */
export class ArchivedSession extends Store<View> {
  /**
   * Marks the latest request; undefined means that no answer is awaited.
   */
  #request: symbol | undefined
  #page: object = { tail: pageSize }

  constructor(
    private readonly id: string,
    private readonly command: (method: string, params: object) => Promise<unknown>,
  ) {
    super({ loading: true })
  }

  /** Asks for the last page again, or for the first one. */
  load = async () => {
    const request = Symbol()
    this.#request = request
    this.change({ loading: true, error: undefined })
    // On failure the result has no `record` key, so the change below leaves the messages already
    // fetched alone.
    const answer = await this.#read().catch((error: unknown) => ({
      error: error instanceof Error ? error.message : String(error),
    }))
    // An answer whose request was replaced or ended is dropped without a trace.
    if (this.#request === request) this.change({ ...answer, loading: false })
  }

  loadEarlier = () => {
    // With 100 messages the first page begins at 60; asking before 60 gives 20 to 59, then before
    // 20 gives the rest.
    this.#page = { before: this.snapshot().record?.msgOffset, limit: pageSize }
    return this.load()
  }

  /** Drops what is under way. */
  end() {
    this.#request = undefined
  }

  async #read() {
    const { id } = this
    const reply = await this.command('sessions.get', { world: 'workspace', id, ...this.#page })
    const page = readRecord(reply, id)
    const shown = this.snapshot().record?.messages ?? []
    // The title and `msgOffset` come from the newest answer. Since the page goes in front, `load`
    // is meant for the first page or after an error: repeated after a success, it would add the
    // same page twice.
    return { record: { ...page, messages: [...page.messages, ...shown] } }
  }
}

function readRecord(reply: unknown, id: string): ArchivedRecord {
  if (!isRecord(reply) || reply.id !== id || !Array.isArray(reply.messages)) {
    throw new Error('这段对话不存在或已被删除。')
  }
  // Without a numeric offset 0 is assumed, which means that nothing older can be asked for.
  const { title, msgOffset } = reply
  return {
    title: givenName(title) ?? '',
    messages: reply.messages.map(readMessage),
    msgOffset: typeof msgOffset === 'number' ? msgOffset : 0,
  }
}
