import {
  type AttentionItem,
  isNewerAttentionItem,
  mayReplaceAttentionItem,
} from '#shared/hosts/attentionItems.ts'

export interface HeldItem {
  host: string
  item: AttentionItem
}

/** Names one request across hosts. */
export const attentionItemKey = ({ host, item }: { host: string; item: { id: string } }) =>
  `${host}\0${item.id}`

/** What was known when a host was asked for its list. */
interface ListRead {
  turn: number
  before: ReadonlyMap<string, AttentionItem>
}

const withLabel = (next: AttentionItem, label: string | undefined): AttentionItem =>
  label && !next.label ? { ...next, label } : next

/**
 * The newest copy of every request. Copies come in any order: from lists, from single reads, as live records and as
 * records that were missed.
 */
export class HeldItems {
  readonly #hosts = new Map<string, Map<string, AttentionItem>>()
  /** Interrupted ones that their host lists no longer: only news of them brings them back. */
  readonly #setAside = new Map<string, AttentionItem>()
  readonly #turns = new Map<string, number>()

  hosts = () => [...this.#hosts.keys()]

  all = (): HeldItem[] =>
    [...this.#hosts].flatMap(([host, items]) => [...items.values()].map((item) => ({ host, item })))

  get = (host: string, id: string) => this.#hosts.get(host)?.get(id)

  drop = (host: string) => this.#hosts.delete(host)

  /** Voids the list read under way: what it brings is older than what is known now. */
  outdate(host: string) {
    const turn = (this.#turns.get(host) ?? 0) + 1
    this.#turns.set(host, turn)
    return turn
  }

  beginList = (host: string): ListRead => ({
    turn: this.outdate(host),
    before: new Map(this.#hosts.get(host)),
  })

  isCurrent = (host: string, { turn }: ListRead) => this.#turns.get(host) === turn

  takeList(host: string, { before }: ListRead, listed: readonly AttentionItem[]) {
    const held = this.#hosts.get(host) ?? new Map<string, AttentionItem>()
    const next = new Map<string, AttentionItem>()
    for (const item of listed) {
      if (!this.#isBack(host, item)) continue
      const now = held.get(item.id)
      const mayReplace = now === before.get(item.id) ? mayReplaceAttentionItem : isNewerAttentionItem
      next.set(item.id, !now || mayReplace(now, item) ? withLabel(item, now?.label) : now)
    }
    for (const [id, item] of held) {
      if (next.has(id)) continue
      const isUnchanged = before.get(id) === item
      if (isUnchanged && item.state === 'interrupted')
        this.#setAside.set(attentionItemKey({ host, item }), item)
      else if (!isUnchanged || item.state !== 'pending') next.set(id, item)
    }
    this.#hosts.set(host, next)
  }

  /** Takes a copy that was asked for, and answers with the one that stands. */
  take(host: string, copy: AttentionItem): AttentionItem {
    const key = attentionItemKey({ host, item: copy })
    const aside = this.#setAside.get(key)
    if (!this.#isBack(host, copy)) return aside!
    const now = this.get(host, copy.id) ?? aside
    const item = mayReplaceAttentionItem(now, copy) ? withLabel(copy, now?.label) : now!
    this.#put(host, item)
    return item
  }

  /** Takes a copy that came by itself; false when it is no news. */
  hear(host: string, copy: AttentionItem) {
    const now = this.#setAside.get(attentionItemKey({ host, item: copy })) ?? this.get(host, copy.id)
    if (now && !isNewerAttentionItem(now, copy)) return false
    this.#setAside.delete(attentionItemKey({ host, item: copy }))
    this.outdate(host)
    this.#put(host, now?.label ? { ...copy, label: now.label } : copy)
    return true
  }

  /** Whether a copy counts, although its host may have stopped listing the request. */
  #isBack(host: string, item: AttentionItem) {
    const key = attentionItemKey({ host, item })
    const aside = this.#setAside.get(key)
    if (aside && !isNewerAttentionItem(aside, item)) return false
    this.#setAside.delete(key)
    return true
  }

  #put(host: string, item: AttentionItem) {
    this.#hosts.set(host, (this.#hosts.get(host) ?? new Map<string, AttentionItem>()).set(item.id, item))
  }
}
