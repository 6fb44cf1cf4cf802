import type { Asker } from '#relay/http/SignedIn.ts'
import { newChatPeer } from '#shared/im/conversationIds.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { type ImMessage, readMessage } from '#shared/im/messages.ts'
import { Listeners } from '#shared/Listeners.ts'
import { calmly } from '#shared/sync/calmly.ts'
import { PerChat } from '../PerChat.ts'
import type { Surroundings } from '../surroundings.ts'
import { CatchUpScheduler } from './CatchUpScheduler.ts'
import { Thread, type ThreadCatchUp } from './Thread.ts'

/** The conversations whose messages were looked at since the start. */
export class Threads {
  /** Hears of every message that the relay has shown to have: whatever waits to send it may stop. */
  readonly pulled = new Listeners<[conv: string, rows: readonly ImMessage[]]>()
  /** Hears what each attempt to bring a conversation up to date has brought. */
  readonly caughtUp = new Listeners<[conv: string, result: ThreadCatchUp]>()
  readonly #threads = new Map<string, Thread>()
  /** What became of new chats that the relay has given an id. */
  readonly #newIds = new Map<string, string>()
  /** How far chats went that the list showed without a message; their threads were looked at since. */
  readonly #emptied = new Map<string, number>()
  readonly #scheduler: CatchUpScheduler
  #news = this.#newsOfChats()

  constructor(
    private readonly signIn: Asker,
    private readonly surroundings: Surroundings,
  ) {
    this.#scheduler = new CatchUpScheduler({
      clock: surroundings.clock,
      isEligible: (conv) =>
        signIn.isCurrent() &&
        !surroundings.isHidden() &&
        newChatPeer(conv) === undefined &&
        !this.known(conv)?.snapshot().isInPast,
      run: async (conv) => {
        const result = await this.of(conv).catchUpConversation()
        if (result) this.caughtUp.tell(conv, result)
        return result
      },
    })
  }

  /** How far the news of each conversation goes. */
  #newsOfChats() {
    return new PerChat((conv) => {
      const load = async (): Promise<void> => this.catchUp(conv, news.seq)
      const news = { seq: 0, tell: calmly(this.surroundings.clock, load) }
      return news
    })
  }

  /** The id that a chat has by now. */
  currentId = (conv: string) => this.#newIds.get(conv) ?? conv

  /** The messages of a conversation, also by its first id; the phone's copy of them is read at the first call. */
  of(id: string): Thread {
    const conv = this.currentId(id)
    const known = this.#threads.get(conv)
    if (known) return known
    const { clock, keptThreads: kept } = this.surroundings
    const thread = new Thread(conv, {
      signIn: this.signIn,
      clock,
      kept,
      onPulled: this.pulled.tell.bind(this.pulled),
      requestCatchUp: (conv) => void this.catchUp(conv),
    })
    this.#threads.set(conv, thread)
    return thread
  }

  /** The messages of a conversation that was looked at already. */
  known = (conv: string) => this.#threads.get(this.currentId(conv))

  /** Asks for what is missing up to a place, or up to the end; many calls lead to one request. */
  catchUp = (conv: string, seq?: number) => this.#scheduler.request(this.currentId(conv), seq)

  /** Asks for what is missing after news, of which a busy group has many a second. */
  catchUpSoon(conv: string, seq: number) {
    const news = this.#news.of(conv)
    news.seq = Math.max(news.seq, seq)
    news.tell()
  }

  /** Changes what the phone has of a conversation, also when nobody has looked at it yet. */
  async editLater(conv: string, edit: (thread: Thread) => void) {
    const thread = this.of(conv)
    await thread.ready
    edit(thread)
  }

  /** Fetches the newest message of a chat that nobody has open; true when it was one to show. */
  async fetchAhead(conv: string, seq: number): Promise<boolean> {
    const query = new URLSearchParams({ conv, since: String(seq - 1), limit: '1' })
    const messages = (await this.signIn.ask('GET', `/app/im/pull?${query}`))?.ok?.messages
    const row = readMessage(Array.isArray(messages) ? messages[0] : undefined)
    if (row?.seq !== seq || row.type === 'revoke' || row.type === 'revoked') return false
    this.of(conv).showAhead(row)
    this.pulled.tell(conv, [row])
    return true
  }

  /** What was emptied on another device shows only in the list of chats. */
  noteList = (rows: readonly ImConversation[]) => {
    for (const { id, last, lastSeq } of rows) {
      const thread = this.known(id)
      if (last || lastSeq === 0) this.#emptied.delete(id)
      else if (thread?.lastServerSeq && this.#emptied.get(id) !== lastSeq) {
        this.#emptied.set(id, lastSeq)
        this.check(id)
      }
    }
  }

  /** Looks again at what is known of a conversation that was emptied. */
  check(conv: string) {
    this.#scheduler.invalidate(conv)
    this.of(conv).doubt()
    void this.catchUp(conv)
  }

  /** After an outage nothing that was known is sure. */
  doubt() {
    this.#scheduler.invalidateAll()
    // An answer that was lost with the line holds up no later news.
    this.#news = this.#newsOfChats()
    for (const thread of this.#threads.values()) thread.doubt()
  }

  /** The relay has given a new chat its own id. */
  rename(from: string, to: string) {
    const thread = this.#threads.get(from)
    this.#threads.delete(from)
    this.#newIds.set(from, to)
    if (thread) this.of(to).local.take(thread.local.rows)
  }

  end() {
    this.#scheduler.invalidateAll()
  }
}
