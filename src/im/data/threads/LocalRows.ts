import type { ImMessage } from '#shared/im/messages.ts'

/** A message that this phone is sending. */
export type LocalMessage = Pick<ImMessage, 'body' | 'id' | 'quote' | 'sender'> &
  Partial<Pick<ImMessage, 'error' | 'type'>> & { at: number; local: 'failed' | 'sending' }

const partMark = ':private-row:'

/** The parts of one message to an assistant have its id, and a mark. */
export const baseIdOf = (id: string) => id.split(partMark, 1)[0]!
export const partIdOf = (baseId: string, part: number) => (part ? `${baseId}${partMark}${part}` : baseId)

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

  /** The relay has given messages other ids. */
  rename(ids: ReadonlyMap<string, string>) {
    this.#set(this.rows.map((row) => ({ ...row, id: ids.get(row.id) ?? row.id })))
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
    this.rows = [...rows].sort((a, b) => a.at - b.at)
    this.onChange()
  }
}
