import type { TopChatMessage } from './records.ts'

const most = 8

/** The messages of the chats that were seen last, so that they are there at once. */
export class TopChatCopies {
  readonly #topChatMessageCache = new Map<string, readonly TopChatMessage[]>()

  get = (chat: string) => this.#topChatMessageCache.get(chat) ?? []

  rememberTopChatMessages(chat: string, messages: readonly TopChatMessage[]) {
    const cache = this.#topChatMessageCache
    cache.delete(chat)
    if (messages.length > 0) cache.set(chat, messages)
    const [oldest] = cache.keys()
    if (cache.size > most && oldest !== undefined) cache.delete(oldest)
  }

  forget = (chat: string) => void this.#topChatMessageCache.delete(chat)

  /** Takes one message out, without making the chat one that was seen. */
  remove(chat: string, message: string) {
    const copy = this.#topChatMessageCache.get(chat)
    const others = copy?.filter(({ id }) => id !== message)
    if (others) this.#topChatMessageCache.set(chat, others)
  }
}
