import { sameAccount } from '#shared/account/names.ts'
import { newChatPeer } from '#shared/im/conversationIds.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { calmly } from '../calmly.ts'
import type { Notice } from '../Notice.ts'
import type { News } from '../news/News.ts'
import { PerChat } from '../PerChat.ts'
import type { Asker } from '../SignIn.ts'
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
  notice: Pick<Notice, 'show'>
  signIn: Asker
  surroundings: Pick<Surroundings, 'clock'>
}

/** The reactions to the messages of one chat. */
export class ChatReactions extends Store<{ bySeq: BySeq }> {
  #newest = 0
  /** The user's own reactions on their way: no answer knows of them. */
  #underWay = 0
  /** For news. */
  readonly refreshSoon: () => void

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    super({ bySeq: new Map() })
    this.refreshSoon = calmly(parts.surroundings.clock, this.loadReactions)
  }

  loadReactions = async () => {
    const turn = ++this.#newest
    const reply = await this.parts.signIn.ask(
      'GET',
      `/app/im/reactions?${new URLSearchParams({ conv: this.conv })}`,
    )
    const { ok } = reply ?? {}
    if (!ok || turn !== this.#newest || this.#underWay > 0) return
    this.#show(readReactions(Array.isArray(ok.reactions) ? ok.reactions : []))
  }

  /** Shows at once; the same reaction again takes it back. */
  react = async (seq: number, emoji: string) => {
    const { notice, signIn } = this.parts
    const { bySeq } = this.snapshot()
    const before = bySeq.get(seq) ?? []
    const isMine = (reaction: Reaction) =>
      reaction.emoji === emoji && sameAccount(reaction.username, signIn.me)
    const others = before.filter((reaction) => !isMine(reaction))
    const after = others.length < before.length ? others : [...before, { emoji, username: signIn.me }]
    this.#newest++
    this.#underWay++
    this.#show(new Map(bySeq).set(seq, after))
    const reply = await signIn.ask('POST', '/app/im/react', { conv: this.conv, seq, emoji })
    this.#underWay--
    if (reply?.error !== undefined) {
      notice.show(reply.error)
      this.#show(new Map(this.snapshot().bySeq).set(seq, before))
    }
    await this.loadReactions()
  }

  /** What hasn't changed stays the same object, so that no row is drawn again for nothing. */
  #show(next: BySeq) {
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

  constructor(parts: Parts & { news: Pick<News, 'on'> }) {
    this.#chats = new PerChat((conv) => new ChatReactions(conv, parts))
    parts.news.on(
      'reactions',
      (conv) => conv && newChatPeer(conv) === undefined && this.of(conv).refreshSoon(),
    )
  }

  of = (conv: string) => this.#chats.of(conv)
}
