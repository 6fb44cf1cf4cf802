/*
 * Fetches attention records from each signed-in relay, page by page, and hands the valid ones to
 * `onRecords`. A cursor per account and relay remembers where the last good page ended, so a later
 * `read` goes on from there. The relays are read side by side, and one that fails doesn't hold up
 * the others.
 */
import { askRelay } from '#relay/http/askRelay.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { HttpAuth } from '#relay/link.ts'
import { readAttentionItem } from '#shared/hosts/attentionItems.ts'
import { filledText, isRecord } from '#shared/records.ts'
import type { AttentionRecord } from './AttentionAdapter.ts'

const pageSize = 100
const timeoutMs = 8000

interface Sources {
  readonly account: string
  readonly username: string
  /** Each relay that the user is signed in to. */
  attentionSources(): HttpAuth[]
}

/** A request as a relay tells of it, with its host. */
export function readAttentionRecord(value: unknown): AttentionRecord | undefined {
  const host = isRecord(value) && filledText(value.host)
  const item = readAttentionItem(value)
  return host && item ? { host, item } : undefined
}

/** Asks the relays for the records that this page hasn't heard. */
export class MissedRecords {
  /** How far each account has read on each relay. */
  readonly #cursors = new Map<string, number>()
  /**
   * A `read` during another one returns at once, without waiting for it; two at a time would fetch
   * the same pages twice.
   */
  #reading = false

  constructor(
    private readonly ctl: Sources,
    private readonly onRecords: (records: readonly AttentionRecord[]) => void,
  ) {}

  read = async (ended?: AbortSignal) => {
    if (this.#reading) return
    this.#reading = true
    const sources = this.ctl.attentionSources()
    // Each relay's failure is caught by itself, so `Promise.all` waits for all of them and the
    // flag is cleared afterwards.
    await Promise.all(sources.map((source) => this.#readFrom(source, ended).catch(() => {})))
    this.#reading = false
  }

  async #readFrom(source: HttpAuth, ended: AbortSignal | undefined) {
    const key = `${accountKeyOf(this.ctl)}\0${source.base}`
    for (let hasMore = true; hasMore; ) {
      const after = this.#cursors.get(key) ?? 0
      const path = `/app/attentions?after=${after}&limit=${pageSize}`
      const { ok: page } = await askRelay({ httpAuth: () => source }, 'GET', path, { timeoutMs })
      // An abort during the request discards the page before the cursor moves, so the next read
      // asks for it again.
      if (!Array.isArray(page?.records) || ended?.aborted) return
      const { nextAfter } = page
      if (typeof nextAfter !== 'number' || !Number.isFinite(nextAfter)) return
      const told = page.records.flatMap((record) =>
        isRecord(record) && record.t === 'attention' ? (readAttentionRecord(record.attention) ?? []) : [],
      )
      this.onRecords(told)
      // Set after the records are handed over: if `onRecords` throws, the page is fetched again
      // instead of being skipped.
      this.#cursors.set(key, nextAfter)
      // Requires progress as well: a relay that answers `after=2` with `nextAfter` 2 and `hasMore`
      // ends the loop instead of repeating it for ever.
      hasMore = page.hasMore === true && nextAfter > after
    }
  }
}
