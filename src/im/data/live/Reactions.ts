import type { Asker } from '#relay/http/SignedIn.ts'
import { sameAccount } from '#shared/account/names.ts'
import { newChatPeer } from '#shared/im/conversationIds.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { LateList, lateMs } from '#shared/sync/late.ts'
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

/** A reaction of the user's own, on its way or on its way back, until the relay's list is sure to tell of it. */
interface WantedReaction {
  seq: number
  emoji: string
  isOn: boolean
  /** As the relay has it, if each request came to be once. */
  isOnThere: boolean
  isAsking: boolean
  /** The list has shown it as wanted. */
  isSeen: boolean
  isRepeated: boolean
  cancelCheck: () => void
}

/** The reactions to the messages of one chat. */
class ChatReactions extends Store<{ bySeq: BySeq }> {
  /** As the relay told them last. */
  #told: BySeq = new Map()
  #asked = 0
  /** Which request that is from: an earlier one doesn't change it any more. */
  #shown = 0
  readonly #wanted = new Map<string, WantedReaction>()
  readonly news: LateList

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    super({ bySeq: new Map() })
    this.news = new LateList(parts.surroundings.clock, this.loadReactions, () => this.#told)
  }

  /** The answer is what the relay told, also when there is newer by now. */
  loadReactions = async (): Promise<BySeq | undefined> => {
    const turn = ++this.#asked
    const query = new URLSearchParams({ conv: this.conv })
    const reply = await this.parts.signIn.ask('GET', `/app/im/reactions?${query}`)
    if (isUncertain(reply)) this.parts.news.miss('reactions', this.conv)
    if (!reply?.ok) return undefined
    const told = readReactions(Array.isArray(reply.ok.reactions) ? reply.ok.reactions : [])
    for (const wanted of this.#wanted.values()) wanted.isSeen ||= this.#isAsWanted(told, wanted)
    if (turn > this.#shown) {
      this.#shown = turn
      if (!sameJson([...told], [...this.#told])) this.#told = told
      this.#show()
    }
    return told
  }

  /** Shows at once; the same reaction again takes it back. */
  react = async (seq: number, emoji: string) => {
    const key = `${seq} ${emoji}`
    const isOn = this.#isIn(this.snapshot().bySeq, seq, emoji)
    const known = this.#wanted.get(key)
    const wanted: WantedReaction = known ?? {
      seq,
      emoji,
      isOn,
      isOnThere: isOn,
      isAsking: false,
      isSeen: false,
      isRepeated: false,
      cancelCheck: () => {},
    }
    Object.assign(wanted, { isOn: !isOn, isSeen: false, isRepeated: false })
    this.#wanted.set(key, wanted)
    this.#show()
    if (!wanted.isAsking) await this.#ask(key, wanted)
  }

  async #ask(key: string, wanted: WantedReaction) {
    const { notice, surroundings } = this.parts
    wanted.cancelCheck()
    wanted.isAsking = true
    const error = await this.#fulfil(wanted)
    wanted.isAsking = false
    if (error === undefined) {
      wanted.cancelCheck = surroundings.clock.after(lateMs, () => void this.#check(key, wanted))
      return
    }
    this.#wanted.delete(key)
    this.#show()
    notice.showImNotice(error)
  }

  /** The relay only knows "the other way round", so it hears of each change of mind once. The answer is why that failed. */
  async #fulfil(wanted: WantedReaction): Promise<string | undefined> {
    const { emoji, seq } = wanted
    while (wanted.isOn !== wanted.isOnThere) {
      const body = { conv: this.conv, seq, emoji }
      const reply = await this.parts.signIn.ask('POST', '/app/im/react', { body })
      if (!reply) return undefined
      wanted.isOnThere = !wanted.isOnThere
      const told = await this.loadReactions()
      const isThere = told && this.#isIn(told, seq, emoji) === wanted.isOnThere
      const mayShowLate = told && isUncertain(reply)
      if (reply.error !== undefined && !isThere && !mayShowLate) return reply.error
    }
    return undefined
  }

  /** By now the list tells. A request may have got lost, or have come to be twice as browsers repeat them. */
  async #check(key: string, wanted: WantedReaction) {
    const { cancelCheck } = wanted
    const isKnown = wanted.isSeen && this.#isAsWanted(this.#told, wanted)
    const told = isKnown ? this.#told : await this.loadReactions()
    if (wanted.isAsking || wanted.cancelCheck !== cancelCheck) return
    if (told && !wanted.isSeen && !wanted.isRepeated) {
      Object.assign(wanted, { isOnThere: !wanted.isOn, isRepeated: true })
      return this.#ask(key, wanted)
    }
    // It stays in sight until the list can be had.
    if (!told) this.#told = this.snapshot().bySeq
    this.#wanted.delete(key)
    this.#show()
  }

  #isAsWanted = (bySeq: BySeq, { emoji, isOn, seq }: WantedReaction) => this.#isIn(bySeq, seq, emoji) === isOn

  #isMine = ({ username }: Reaction) => sameAccount(username, this.parts.signIn.me)

  #isIn = (bySeq: BySeq, seq: number, emoji: string) =>
    bySeq.get(seq)?.some((reaction) => reaction.emoji === emoji && this.#isMine(reaction)) ?? false

  /** What the relay told, with what the user wants. What hasn't changed stays the same object for its row. */
  #show() {
    const next = new Map(this.#told)
    for (const wanted of this.#wanted.values()) {
      if (this.#isAsWanted(next, wanted)) continue
      const { emoji, isOn, seq } = wanted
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
      (conv, isEvent) => conv && newChatPeer(conv) === undefined && this.of(conv).news.hear(isEvent),
    )
  }

  of = (conv: string) => this.#chats.of(conv)
}
