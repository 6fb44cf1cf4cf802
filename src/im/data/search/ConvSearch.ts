import type { Asker } from '#relay/http/SignedIn.ts'
import { isSeq } from '#shared/im/quotes.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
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

export interface ChatSearchView {
  /** As typed. */
  text: string
  /** The newest first; nothing until the first answer is there. Those of the last search stay until the next answer. */
  hits: readonly ConvSearchHit[] | undefined
  more: boolean
  isLoading: boolean
  hasFailed: boolean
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

/** Searches everything that the relay has of one chat. */
export class ConvSearch extends Store<ChatSearchView> {
  /** Grows with each search: answers to earlier ones come too late. */
  #turn = 0
  #cancel = () => {}

  constructor(
    private readonly parts: { signIn: Asker; surroundings: Pick<Surroundings, 'clock'> },
    readonly conv: string,
  ) {
    super({ text: '', hits: undefined, more: false, isLoading: false, hasFailed: false })
  }

  /** For every change of the text. */
  searchConversationHistory = (text: string) => {
    this.#begin(text)
    if (text.trim())
      this.#cancel = this.parts.surroundings.clock.after(searchPauseMs, () => void this.#load(0))
  }

  /** Without waiting for more to be typed. */
  start = (text: string) => {
    this.#begin(text)
    if (text.trim()) void this.#load(0)
  }

  #begin(text: string) {
    this.#turn++
    this.#cancel()
    this.change({ text, more: false, isLoading: false, hasFailed: false })
  }

  loadMoreSearchHits = async () => {
    const { hits, isLoading, more } = this.snapshot()
    if (hits && more && !isLoading) await this.#load(hits.length)
  }

  async #load(offset: number) {
    const turn = this.#turn
    const query = new URLSearchParams({ q: this.snapshot().text.trim(), conv: this.conv })
    if (offset) query.set('offset', String(offset))
    this.change({ isLoading: true, hasFailed: false })
    const reply = await this.parts.signIn.ask('GET', `/app/im/search?${query}`)
    if (turn !== this.#turn) return
    if (!reply?.ok) return this.change({ isLoading: false, hasFailed: true })
    const known = (offset && this.snapshot().hits) || []
    const seqs = new Set(known.map(({ seq }) => seq))
    const found = readRows(reply.ok.results, readHit).filter(({ seq }) => !seqs.has(seq))
    this.change({ hits: [...known, ...found], more: reply.ok.more === true, isLoading: false })
  }
}
