import type { ImMessage } from '#shared/im/messages.ts'

/**
 * A part of a conversation in which nothing is missing: every message from one place to another, those apart that are
 * deleted or were never to be seen.
 */
export interface Stretch {
  from: number
  /** 0 in a conversation without messages. */
  through: number
  /** By their place. */
  rows: readonly ImMessage[]
}

/** The index of the first message at or after a place. */
export function indexOfSeq(rows: readonly ImMessage[], seq: number) {
  let [low, high] = [0, rows.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (rows[middle]!.seq < seq) low = middle + 1
    else high = middle
  }
  return low
}

export function messageAt(rows: readonly ImMessage[], seq: number) {
  const row = rows[indexOfSeq(rows, seq)]
  return row?.seq === seq ? row : undefined
}

/** Messages as they came, each place once and in their order. */
export function inOrder(rows: readonly ImMessage[]) {
  const places = new Map(rows.map((row) => [row.seq, row]))
  return [...places.values()].sort((a, b) => a.seq - b.seq)
}

/** Whether nothing can lie between the two. */
export const doTouch = (one: Stretch, other: Stretch) =>
  one.from <= other.through + 1 && other.from <= one.through + 1

/**
 * Two stretches that touch as one. Where both know a place, the newer one is right. Of a long conversation only the
 * new part is looked at.
 */
export function joined(known: Stretch, newer: Stretch): Stretch {
  const before = known.rows.slice(0, indexOfSeq(known.rows, newer.from))
  const after = known.rows.slice(indexOfSeq(known.rows, newer.through + 1))
  const rows = before.concat(newer.rows.filter(isShown), after)
  revoke(rows, newer.rows)
  return {
    from: Math.min(known.from, newer.from),
    through: Math.max(known.through, newer.through),
    rows,
  }
}

/** Whether nothing has changed, down to the same objects. */
export const isSameStretch = (one: Stretch, other: Stretch) =>
  one.from === other.from &&
  one.through === other.through &&
  one.rows.length === other.rows.length &&
  one.rows.every((row, at) => row === other.rows[at])

/** A stretch by itself, as the relay has sent it. */
export const shownOf = (stretch: Stretch): Stretch => ({ ...stretch, rows: shownRows(stretch.rows) })

/** Messages of the relay, by their place, as people may see them. */
export function shownRows(sent: readonly ImMessage[]) {
  const rows = sent.filter(isShown)
  revoke(rows, sent)
  return rows
}

/** Some messages only say that an earlier one was withdrawn. */
const isShown = ({ type }: ImMessage) => type !== 'revoke'

function revoke(rows: ImMessage[], news: readonly ImMessage[]) {
  for (const { body, type } of news) {
    const at = type === 'revoke' ? indexOfSeq(rows, Number(body)) : -1
    const row = rows[at]
    if (row?.seq === Number(body) && row.type !== 'revoked') rows[at] = withdrawn(row)
  }
}

export function withdrawn({ quote: _, ...row }: ImMessage): ImMessage {
  return { ...row, type: 'revoked', body: '' }
}
