import { Listeners } from '#shared/Listeners.ts'

/** What the stores of the messaging ask the relay for, beside chats and their messages. */
export type NewsTopic =
  /** The record of the open group: its people, its colleagues, its title. */
  | 'group'
  /** What the colleagues of the open group may do for whom. */
  | 'cards'
  /** Something about a group, open or not; mostly somebody has read on. */
  | 'groupChange'
  /** What the colleagues of the open group are working on. */
  | 'tasks'
  | 'reactions'
  /** How far the members of the open group have read. */
  | 'reads'
  | 'todos'
  /** The state of approvals and payslips in the open chat. */
  | 'systemCards'
  /** What the user's bots are doing. */
  | 'bots'

type Hear = (conv: string | undefined, isEvent: boolean) => void

/** Tells each store when its part may have changed, be it by an event, after an outage or after a while. */
export class News {
  readonly #listeners = new Map<NewsTopic, Listeners<[string | undefined, boolean]>>()
  #missed = new Map<string, { topic: NewsTopic; conv: string }>()

  constructor(private readonly openChat: () => string | undefined) {}

  /**
   * Calls back with the open chat, where the news is about it, and whether an event tells of something new. The answer
   * ends that.
   */
  on(topic: NewsTopic, hear: Hear) {
    const listeners = this.#listeners.get(topic) ?? new Listeners<[string | undefined, boolean]>()
    this.#listeners.set(topic, listeners)
    return listeners.add(hear)
  }

  tell(topic: NewsTopic, conv?: string, isEvent = false) {
    this.#listeners.get(topic)?.tell(conv, isEvent)
  }

  /** Tells news of the open chat; without one there is nobody to tell. */
  tellOpen(topic: NewsTopic) {
    const conv = this.openChat()
    if (conv) this.tell(topic, conv)
  }

  isOpen = (conv: string) => conv === this.openChat()

  /** Tells news of a chat if it is open; any other asks for everything when it opens. */
  tellIfOpen(topic: NewsTopic, conv: string, isEvent = false) {
    if (this.isOpen(conv)) this.tell(topic, conv, isEvent)
  }

  /** Whoever has asked the relay had no answer. */
  miss(topic: NewsTopic, conv: string) {
    this.#missed.set(`${topic} ${conv}`, { topic, conv })
  }

  /** Tells once more what was missed. */
  tellMissed() {
    const missed = this.#missed
    this.#missed = new Map()
    for (const { conv, topic } of missed.values()) this.tellIfOpen(topic, conv)
  }
}
