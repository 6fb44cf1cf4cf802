import { wireHash } from './wireHash.ts'

interface Row {
  id: string
}

/** Each row of a list with its hash, as a phone names the rows that it holds. */
type KnownRows = [id: string, hash: string][]

const knownRows = (rows: readonly Row[]): KnownRows => rows.map((row) => [row.id, wireHash(row)])

/** What a phone that holds the known rows has to change to hold these. */
export function listChanges(rows: readonly Row[], known: KnownRows) {
  const next = knownRows(rows)
  const base = wireHash(known)
  if (wireHash(next) === base) return { mode: 'unchanged', base }
  const held = new Map(known)
  const changed = rows.filter((_, i) => held.get(next[i]![0]) !== next[i]![1])
  if (changed.length === rows.length) return { mode: 'reset', rows, base }
  return { mode: 'delta', rows: changed, base, order: rows.map(({ id }) => id), next: wireHash(next) }
}
