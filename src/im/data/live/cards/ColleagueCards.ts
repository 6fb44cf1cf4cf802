import { tr } from '#i18n/locale.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { FreshChanges } from '#shared/sync/late.ts'
import { Reload } from '#shared/sync/Reload.ts'
import { askTwice } from '../../askTwice.ts'
import type { Notice } from '../../Notice.ts'
import type { News } from '../../news/News.ts'
import { PerChat } from '../../PerChat.ts'
import type { Surroundings } from '../../surroundings.ts'
import { type AgentGroupCard, memberRowKey, readAgentGroupCard } from './agentGroupCard.ts'
import type { MentionGrant } from './mentionGrants.ts'

const retryMs = 5000

interface ColleagueSheetState {
  card: AgentGroupCard | undefined
  /** Why the last attempt to load it has failed. */
  error: string
}

interface Parts {
  news: Pick<News, 'on' | 'tell'>
  notice: Pick<Notice, 'showImNotice'>
  signIn: Asker
  surroundings: Pick<Surroundings, 'clock'>
}

/** The card of one AI colleague or bot in one group. It follows the relay as long as somebody looks at it. */
export class ColleagueCard extends Store<ColleagueSheetState> {
  readonly #reload = new Reload(() => this.#load())
  #isUnanswered = false
  /** As the relay told it. */
  #told: AgentGroupCard | undefined
  /** The newest choice for each member that the relay hasn't taken yet. */
  readonly #chosen = new Map<string, MentionGrant>()
  readonly #saves = new Map<string, Promise<void>>()
  readonly #fresh: FreshChanges<AgentGroupCard>

  constructor(
    readonly conv: string,
    readonly colleagueId: string,
    private readonly parts: Parts,
  ) {
    super({ card: undefined, error: '' })
    this.#fresh = new FreshChanges(parts.surroundings.clock, () => this.refresh())
  }

  protected override whileHeard() {
    const { news, surroundings } = this.parts
    const isBot = this.colleagueId.startsWith('bot:')
    const reload = (conv?: string) => void (conv === this.conv && this.refresh())
    // The group is news when the face of one of its colleagues has changed.
    const retry = () => void (this.#isUnanswered && this.refresh())
    const stops = [
      news.on('cards', reload),
      news.on('group', reload),
      surroundings.clock.every(retryMs, retry),
    ]
    if (isBot) stops.push(news.on('bots', () => void this.refresh()))
    void this.refresh()
    return () => {
      for (const stop of stops) stop()
    }
  }

  refresh = this.#reload.refresh

  async #load() {
    const { conv, colleagueId } = this
    const query = new URLSearchParams({ conv, colleagueId, includeRecent: '0' })
    const reply = await this.parts.signIn.ask('GET', `/app/im/agent/card?${query}`)
    if (!reply) return
    this.#isUnanswered = isUncertain(reply)
    const told = readAgentGroupCard(reply.ok)
    const card = told && this.#fresh.over(told)
    const isGone = reply.error !== undefined && [403, 404].includes(reply.status ?? 0)
    if (card || isGone) this.#told = card
    this.#show(card ? '' : reply.error || tr('读不到这位同事'))
  }

  #show(error = this.snapshot().error) {
    const card = this.#told && withGrants(this.#told, this.#chosen)
    const known = this.snapshot().card
    this.change({ card: sameJson(card, known) ? known : card, error })
  }

  /** Shows at once. Choices for the same member reach the relay one after the other, so that the last one counts. */
  setMemberGrant = (memberKey: string, grant: MentionGrant): Promise<void> => {
    this.#chosen.set(memberKey, grant)
    this.#show()
    const save = (this.#saves.get(memberKey) ?? Promise.resolve()).then(() => this.#save(memberKey, grant))
    this.#saves.set(memberKey, save)
    return save
  }

  async #save(memberKey: string, grant: MentionGrant) {
    const { colleagueId, conv } = this
    const { news, notice, signIn } = this.parts
    const body = { conv, colleagueId, username: memberKey, ...grant }
    const reply = await askTwice(signIn, '/app/im/agent/grant', body)
    if (!reply || this.#chosen.get(memberKey) !== grant) return
    const failure = reply.ok ? undefined : reply.error || tr('没能改')
    if (failure === undefined) {
      const change = (card: AgentGroupCard) => withGrants(card, new Map([[memberKey, grant]]))
      this.#fresh.add(change)
      this.#told = this.#told && change(this.#told)
    } else {
      notice.showImNotice(failure)
      await this.refresh()
      if (this.#chosen.get(memberKey) !== grant) return
    }
    this.#chosen.delete(memberKey)
    // The same trouble isn't told twice.
    this.#show(this.snapshot().error === failure ? '' : undefined)
    // Voice messages wake a colleague for whoever may ask it.
    if (reply.ok) news.tell('cards', conv)
  }
}

function withGrants(card: AgentGroupCard, grants: ReadonlyMap<string, MentionGrant>): AgentGroupCard {
  if (!card.members || grants.size === 0) return card
  const members = card.members.map((member) => {
    const grant = grants.get(memberRowKey(member))
    return grant ? { ...member, ...grant, explicit: true as const } : member
  })
  return { ...card, members }
}

/** The cards of AI colleagues and bots, one for each in each group. */
export class ColleagueCards {
  readonly #cards: PerChat<ColleagueCard>

  constructor(parts: Parts) {
    this.#cards = new PerChat((key) => {
      const [conv, colleagueId] = JSON.parse(key) as [string, string]
      return new ColleagueCard(conv, colleagueId, parts)
    })
  }

  of = (conv: string, colleagueId: string) => this.#cards.of(JSON.stringify([conv, colleagueId]))
}
