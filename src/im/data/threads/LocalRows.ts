import type { ImMessage } from '#shared/im/messages.ts'

/** A message that this phone is sending. */
export type LocalMessage = Pick<ImMessage, 'body' | 'id' | 'quote' | 'sender'> &
  Partial<Pick<ImMessage, 'error' | 'type'>> & { at: number; local: 'failed' | 'sending' }

/** Where the relay has put a message, and what it has made of it. */
export type SentPart = Partial<ImMessage> & Pick<ImMessage, 'at' | 'seq'>

const partMark = ':private-row:'

/** The parts of one message to an assistant have its id, and a mark. */
export const baseIdOf = (id: string) => id.split(partMark, 1)[0]!
export const partIdOf = (baseId: string, part: number) => (part ? `${baseId}${partMark}${part}` : baseId)

/** Those that the relay has come first, in its order. */
const byPlace = (one: ImMessage, other: ImMessage) =>
  (one.seq || Number.POSITIVE_INFINITY) - (other.seq || Number.POSITIVE_INFINITY) || one.at - other.at

/** The messages of a conversation that the relay hasn't shown to have. */
export class LocalRows {
  rows: readonly ImMessage[] = []

  constructor(private readonly onChange: () => void) {}

  find = (baseId: string) => this.rows.filter((row) => baseIdOf(row.id) === baseId)

  add(...messages: readonly LocalMessage[]) {
    this.take(messages.map((message): ImMessage => ({ type: 'text', ...message, seq: 0 })))
  }

  /** Those of another conversation, or the same ones anew, each in its place. */
  take(rows: readonly ImMessage[]) {
    const newer = new Map(rows.map((row) => [row.id, row]))
    const known = new Set(this.rows.map(({ id }) => id))
    this.#set([
      ...this.rows.map((row) => newer.get(row.id) ?? row),
      ...rows.filter(({ id }) => !known.has(id)),
    ])
  }

  /** The relay has taken a message, in these parts. It counts as sent, and stays until a pull has passed its place. */
  settle(baseId: string, parts: readonly SentPart[]) {
    const own = this.find(baseId)
    const sent = own.flatMap(({ error: _, local: __, ...row }, at) =>
      parts[at] ? { ...row, ...parts[at] } : [],
    )
    this.#set([...this.rows.filter((row) => !own.includes(row)), ...sent])
  }

  /** The conversation is known up to this place. What was sent and isn't there has been deleted since. */
  passed(seq: number) {
    const left = this.rows.filter((row) => !row.seq || row.seq > seq)
    if (left.length < this.rows.length) this.#set(left)
  }

  remove(baseId: string) {
    this.#set(this.rows.filter((row) => baseIdOf(row.id) !== baseId))
  }

  /** The relay's own copy takes the place of ours; tells whether there was any. */
  arrived(rows: readonly ImMessage[]) {
    if (this.rows.length === 0) return false
    const ids = new Set(rows.map(({ id }) => id))
    const left = this.rows.filter(({ id }) => !ids.has(id))
    const hasLost = left.length < this.rows.length
    this.rows = left
    return hasLost
  }

  #set(rows: readonly ImMessage[]) {
    this.rows = [...rows].sort(byPlace)
    this.onChange()
  }
}
