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

/** Two stretches that touch as one. Where both know a place, the newer one is right. */
export function joined(known: Stretch, newer: Stretch): Stretch {
  const before = known.rows.slice(0, indexOfSeq(known.rows, newer.from))
  const after = known.rows.slice(indexOfSeq(known.rows, newer.through + 1))
  return withoutRevoked({
    from: Math.min(known.from, newer.from),
    through: Math.max(known.through, newer.through),
    rows: [...before, ...newer.rows, ...after],
  })
}

const isRevocation = ({ type }: ImMessage) => type === 'revoke'

/** Withdraws what its sender took back, and leaves out the messages that only say so. */
export function withoutRevoked(stretch: Stretch): Stretch {
  const revocations = stretch.rows.filter(isRevocation)
  if (revocations.length === 0) return stretch
  const rows = [...stretch.rows]
  for (const { body } of revocations) {
    const at = indexOfSeq(rows, Number(body))
    const row = rows[at]
    if (row?.seq === Number(body)) rows[at] = revoked(row)
  }
  return { ...stretch, rows: rows.filter((row) => !isRevocation(row)) }
}

function revoked({ quote: _, ...row }: ImMessage): ImMessage {
  return { ...row, type: 'revoked', body: '' }
}
