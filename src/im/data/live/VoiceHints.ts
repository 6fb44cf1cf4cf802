/*
 * Works out, for one group at a time, which voice messages woke none of the user's colleagues.
 * While somebody listens, changes of the group and of its thread are gathered into one look per
 * pause. A look reads both snapshots, shows hints with the cards at hand and, if there are
 * candidates, asks the relay for the cards of the user's colleagues. Their arrival leads to
 * another look, so hints can change shortly after they first appear. News about cards makes a
 * known group ask for them again.
 */
import { readImAux } from '#shared/im/auxStore.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { readQuote } from '#shared/im/quotes.ts'
import {
  type AgentCard,
  type GroupMessage,
  ownedColleagues,
  unwokenVoiceHints,
  type VoiceWakeHint,
  voiceWakeCandidates,
} from '#shared/im/voiceWakeHints.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { Group } from '../groups/Group.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { News } from '../news/News.ts'
import { PerChat } from '../PerChat.ts'
import type { Surroundings } from '../surroundings.ts'
import type { Thread } from '../threads/Thread.ts'

/** A busy group changes many times a second. */
const pauseMs = 300
/** What was said earlier woke nobody long ago. */
const mostMessages = 500

type Hints = ReadonlyMap<number, VoiceWakeHint>

interface Parts {
  groupOf: (conv: string) => Pick<Group, 'snapshot' | 'subscribe'>
  threadOf: (conv: string) => Pick<Thread, 'snapshot' | 'subscribe'>
  signIn: Pick<MessagingSignIn, 'ask' | 'ctl' | 'me'>
  surroundings: Pick<Surroundings, 'clock' | 'keyValue' | 'personalColleagues'>
}

/**
 * Anything not marked as the user's own gives undefined, and so no entry in `#cards`. A default
 * policy that isn't text is left out altogether.
 */
const readCard = (value: unknown): AgentCard | undefined =>
  isRecord(value) && value.mine === true
    ? {
        mine: true,
        members: Array.isArray(value.members) ? value.members.filter(isRecord) : [],
        ...(typeof value.defaultPolicy === 'string' && { defaultPolicy: value.defaultPolicy }),
      }
    : undefined

/** What the colleagues of a group were last seen to work on. */
const readTasks = (kept: unknown): Record<string, unknown>[] =>
  isRecord(kept) && Array.isArray(kept.active) ? kept.active.filter(isRecord) : []

/**
 * A quote that can't be read is dropped, so the message counts as one without a quote.
 */
function asGroupMessage(message: ImMessage): GroupMessage {
  const { quote, ...rest } = message
  const answered = readQuote(quote)
  return answered ? { ...rest, quote: answered } : rest
}

/** Which voice messages in one group woke none of the user's colleagues, because their senders may not. */
export class ChatVoiceHints extends Store<{ hints: Hints }> {
  /**
   * Replaced as a whole when the newest question is answered; looks until then use the former
   * cards.
   */
  #cards: ReadonlyMap<string, AgentCard> = new Map()
  /** For what the cards were asked. */
  #cardsFor = ''
  /**
   * Set exactly while a look is waiting, which is how `soon` knows not to plan a second one.
   */
  #cancel: (() => void) | undefined

  constructor(
    readonly conv: string,
    private readonly parts: Parts,
  ) {
    super({ hints: new Map() })
  }

  protected override whileHeard() {
    const { groupOf, surroundings, threadOf } = this.parts
    const soon = () => {
      // Changes at 0, 100 and 250 ms lead to one look at 300 ms. Later changes don't put it off,
      // so a group that never rests is still looked at.
      this.#cancel ??= surroundings.clock.after(pauseMs, () => {
        this.#cancel = undefined
        this.#look()
      })
    }
    const stops = [groupOf(this.conv).subscribe(soon), threadOf(this.conv).subscribe(soon)]
    soon()
    return () => {
      for (const stop of stops) stop()
      this.#cancel?.()
      // Without this, `soon` would take the cancelled look for a waiting one when somebody listens
      // again, and no look would be planned.
      this.#cancel = undefined
    }
  }

  /** Somebody may do more or less than before. */
  updateOwnedCards = () => {
    // Lets `#loadCards` ask again for the same colleagues and message, and makes it drop an answer
    // still on its way from before.
    this.#cardsFor = ''
    this.#look()
  }

  #look() {
    const { groupOf, signIn, surroundings, threadOf } = this.parts
    const { info } = groupOf(this.conv).snapshot()
    if (!info?.voiceAutoAgent) return this.#show(new Map())
    const personalOnlyAgentIds = surroundings.personalColleagues(signIn.ctl)
    const who = { me: signIn.me, agents: info.agents, personalOnlyAgentIds }
    const ownedAgents = ownedColleagues(who)
    if (ownedAgents.length === 0) return this.#show(new Map())
    // Of 620 rows the first 120 are left out; a shorter thread is taken whole.
    const messages = threadOf(this.conv).snapshot().rows.slice(-mostMessages).map(asGroupMessage)
    const agentLive = readTasks(readImAux(signIn.me, `agentLive:${this.conv}`, surroundings.keyValue))
    const candidates = voiceWakeCandidates({ ...who, members: info.members, messages, agentLive })
    if (candidates.length > 0) {
      const ids = ownedAgents.flatMap(({ colleagueId }) => colleagueId ?? [])
      // The newest candidate is part of what is asked for, so a further voice message brings fresh
      // cards while other changes of the group don't. It isn't awaited: the hints below are shown
      // with the cards known so far.
      void this.#loadCards(ids, Math.max(...candidates.map(({ seq }) => seq)))
    }
    this.#show(unwokenVoiceHints({ ownedAgents, candidates, cardsByColleagueId: this.#cards }))
  }

  /**
   * `#look` calls this and is called by it in turn. The comparison with `#cardsFor` ends that
   * circle: for `col-a` and message 41 the key is `[["col-a"],41]`, and the second look comes with
   * the same key and returns.
   */
  async #loadCards(ids: readonly string[], newest: number) {
    const wanted = JSON.stringify([ids, newest])
    if (wanted === this.#cardsFor) return
    this.#cardsFor = wanted
    const cards = await Promise.all(
      ids.map(async (colleagueId) => {
        const query = new URLSearchParams({ conv: this.conv, colleagueId, includeRecent: '0' })
        const card = readCard((await this.parts.signIn.ask('GET', `/app/im/agent/card?${query}`))?.ok)
        return [colleagueId, card] as const
      }),
    )
    // A newer question has begun meanwhile, and its answer is the one that counts.
    if (wanted !== this.#cardsFor) return
    this.#cards = new Map(cards.flatMap(([id, card]) => (card ? [[id, card]] : [])))
    this.#look()
  }

  #show(hints: Hints) {
    if (!sameJson([...hints], [...this.snapshot().hints])) this.change({ hints })
  }
}

/** Which voice messages in each group woke none of the user's colleagues. */
export class VoiceHints {
  readonly #groups: PerChat<ChatVoiceHints>

  constructor(parts: Parts & { news: Pick<News, 'on'> }) {
    this.#groups = new PerChat((conv) => new ChatVoiceHints(conv, parts))
    parts.news.on('cards', (conv) => conv && this.#groups.known(conv)?.updateOwnedCards())
  }

  of = (conv: string) => this.#groups.of(conv)
}
