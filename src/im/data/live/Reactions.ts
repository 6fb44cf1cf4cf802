import type { Asker } from '#relay/http/SignedIn.ts'
import { sameAccount } from '#shared/account/names.ts'
import { newChatPeer } from '#shared/im/conversationIds.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { calmly } from '#shared/sync/calmly.ts'
import type { Notice } from '../Notice.ts'
import type { News } from '../news/News.ts'
import { PerChat } from '../PerChat.ts'
import type { Surroundings } from '../surroundings.ts'

/** What a message is answered with at a tap. */
export const quickReactions = ['👍', '❤️', '😂', '😮', '😢', '🙏'] as const

export interface Reaction {
  emoji: string
  username: string
}

type BySeq = ReadonlyMap<number, readonly Reaction[]>

function readReactions(list: readonly unknown[]): BySeq {
  const bySeq = new Map<number, Reaction[]>()
  for (const value of list) {
    if (!isRecord(value) || !isSeq(value.seq)) continue
    const [emoji, username] = [filledText(value.emoji), filledText(value.username)]
    if (!emoji || !username) continue
    const known = bySeq.get(value.seq) ?? []
    known.push({ emoji, username })
    bySeq.set(value.seq, known)
  }
  return bySeq
}

interface Parts {
  news: Pick<News, 'miss' | 'on'>
  notice: Pick<Notice, 'showImNotice'>
  signIn: Asker
  surroundings: Pick<Surroundings, 'clock'>
}

/** A reaction of the user's own that is on its way, or on its way back. */
interface Wish {
  seq: number
  emoji: string
  isOn: boolean
}

/** The browser itself may have asked twice when the line broke. */
const mostTries = 3

/** The reactions to the messages of one chat. */
class ChatReactions extends Store<{ bySeq: BySeq }> {
  /** As the relay told them last. */
  #told: BySeq = new Map()
  #newest = 0
  readonly #wishes = new Map<string, Wish>()
  /** For news. */
  readonly refreshSoon: () => void

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    super({ bySeq: new Map() })
    this.refreshSoon = calmly(parts.surroundings.clock, this.loadReactions)
  }

  /** The answer is what the relay told, also when there is newer by now. */
  loadReactions = async (): Promise<BySeq | undefined> => {
    const turn = ++this.#newest
    const query = new URLSearchParams({ conv: this.conv })
    const reply = await this.parts.signIn.ask('GET', `/app/im/reactions?${query}`)
    if (isUncertain(reply)) this.parts.news.miss('reactions', this.conv)
    if (!reply?.ok) return undefined
    const told = readReactions(Array.isArray(reply.ok.reactions) ? reply.ok.reactions : [])
    if (turn === this.#newest) {
      this.#told = told
      this.#show()
    }
    return told
  }

  /** Shows at once; the same reaction again takes it back. */
  react = async (seq: number, emoji: string) => {
    const key = `${seq} ${emoji}`
    const isUnderWay = this.#wishes.has(key)
    this.#wishes.set(key, { seq, emoji, isOn: !this.#isIn(this.snapshot().bySeq, seq, emoji) })
    this.#show()
    if (isUnderWay) return
    const error = await this.#fulfil(key)
    this.#wishes.delete(key)
    this.#show()
    if (error !== undefined) this.parts.notice.showImNotice(error)
  }

  /** The relay only knows "the other way round": its list tells whether that is now as the user wants it. */
  async #fulfil(key: string): Promise<string | undefined> {
    const { signIn } = this.parts
    for (let tries = 1; ; tries++) {
      const { emoji, seq } = this.#wishes.get(key)!
      const reply = await signIn.ask('POST', '/app/im/react', { body: { conv: this.conv, seq, emoji } })
      if (!reply) return undefined
      const told = await this.loadReactions()
      const isDone = told && this.#isIn(told, seq, emoji) === this.#wishes.get(key)!.isOn
      if (isDone) return undefined
      if (reply.error !== undefined) return reply.error
      // Taken, as far as anybody knows: it stays in sight until the list can be had.
      if (!told) this.#told = this.snapshot().bySeq
      if (!told || tries === mostTries) return undefined
    }
  }

  #isMine = ({ username }: Reaction) => sameAccount(username, this.parts.signIn.me)

  #isIn = (bySeq: BySeq, seq: number, emoji: string) =>
    bySeq.get(seq)?.some((reaction) => reaction.emoji === emoji && this.#isMine(reaction)) ?? false

  /** What the relay told, with what the user wants. What hasn't changed stays the same object for its row. */
  #show() {
    const next = new Map(this.#told)
    for (const { emoji, isOn, seq } of this.#wishes.values()) {
      if (this.#isIn(next, seq, emoji) === isOn) continue
      const known = next.get(seq) ?? []
      const mine = { emoji, username: this.parts.signIn.me }
      const others = known.filter((reaction) => reaction.emoji !== emoji || !this.#isMine(reaction))
      next.set(seq, isOn ? [...known, mine] : others)
    }
    const before = this.snapshot().bySeq
    const rows = [...next].filter(([, reactions]) => reactions.length > 0)
    const bySeq = new Map(
      rows.map(([seq, reactions]) => {
        const known = before.get(seq)
        return [seq, known && sameJson(known, reactions) ? known : reactions]
      }),
    )
    const isSame = bySeq.size === before.size && rows.every(([seq]) => before.get(seq) === bySeq.get(seq))
    if (!isSame) this.change({ bySeq })
  }
}

/** The reactions in each chat. */
export class Reactions {
  readonly #chats: PerChat<ChatReactions>

  constructor(parts: Parts) {
    this.#chats = new PerChat((conv) => new ChatReactions(conv, parts))
    parts.news.on(
      'reactions',
      (conv) => conv && newChatPeer(conv) === undefined && this.of(conv).refreshSoon(),
    )
  }

  of = (conv: string) => this.#chats.of(conv)
}
