import type { Asker } from '#relay/http/SignedIn.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Pages } from '#shared/sync/Pages.ts'
import type { Surroundings } from '../surroundings.ts'
import { searchPauseMs } from './ImSearch.ts'

/** A message that answers a search. */
export interface ConvSearchHit {
  seq: number
  sender: string
  at: number
  body: string
  /** Written by an AI colleague. */
  agent: boolean
  /** Written by the group's own helper. */
  bot: boolean
  senderBot: boolean
}

function readHit(value: unknown): ConvSearchHit | undefined {
  if (!isRecord(value) || !isSeq(value.seq)) return undefined
  const { agent, at, body, bot, sender, senderBot, seq } = value
  return {
    seq,
    sender: filledText(sender) ?? '',
    at: finiteNumber(at) ?? 0,
    body: filledText(body) ?? '',
    agent: Boolean(agent),
    bot: Boolean(bot),
    senderBot: Boolean(senderBot),
  }
}

type Parts = { signIn: Asker; surroundings: Pick<Surroundings, 'clock'> }

/** Searches everything that the relay has of one chat, newest first. Hits stay until those of the next search. */
export class ConvSearch extends Pages<ConvSearchHit, number> {
  /** As typed. */
  text = ''
  #cancel = () => {}

  constructor(
    private readonly parts: Parts,
    conv: string,
  ) {
    super({
      idOf: ({ seq }) => seq,
      fetch: async (offset = 0) => {
        const query = new URLSearchParams({ q: this.text.trim(), conv })
        if (offset) query.set('offset', String(offset))
        const reply = await parts.signIn.ask('GET', `/app/im/search?${query}`)
        if (!reply) return
        if (!reply.ok) throw new Error('聊天记录暂时搜不到')
        const { more, results } = reply.ok
        const count = Array.isArray(results) ? results.length : 0
        return {
          rows: readRows(results, readHit),
          ...(more === true && count > 0 && { next: offset + count }),
        }
      },
    })
  }

  /** For every change of the text. */
  searchConversationHistory = (text: string) => {
    this.#begin(text)
    if (text.trim()) this.#cancel = this.parts.surroundings.clock.after(searchPauseMs, this.refresh)
  }

  /** Without waiting for more to be typed. */
  start = (text: string) => {
    this.#begin(text)
    if (text.trim()) void this.refresh()
  }

  /** What wasn't there may have come. */
  askAgain = async () => {
    if (this.snapshot().isLoaded) await this.refresh()
  }

  readonly loadMoreSearchHits = this.loadMore

  #begin(text: string) {
    this.#cancel()
    this.text = text
    this.askOther()
  }
}
