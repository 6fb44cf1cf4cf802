import { type DiffRow, lcsLineDiff, rowsOf } from '#shared/text/lineDiff.ts'

/** Lines that stayed the same and aren't shown. */
type DiffGap = 'gap'

const context = 3
/** So many pairs of lines are compared; larger changes are shown as one block. */
const mostPairs = 40_000
const foldedFrom = 12

/** The changes between two texts with the lines around them. */
export function diffRows(oldText: string, newText: string): (DiffRow | DiffGap)[] {
  const old = oldText.split('\n')
  const fresh = newText.split('\n')
  let start = 0
  while (start < old.length && start < fresh.length && old[start] === fresh[start]) start++
  let oldEnd = old.length
  let newEnd = fresh.length
  while (oldEnd > start && newEnd > start && old[oldEnd - 1] === fresh[newEnd - 1]) {
    oldEnd--
    newEnd--
  }
  const removed = old.slice(start, oldEnd)
  const added = fresh.slice(start, newEnd)
  const changes =
    removed.length * added.length <= mostPairs
      ? lcsLineDiff(removed, added)
      : [...rowsOf('-', removed), ...rowsOf('+', added)]
  return foldDiffContext([...rowsOf(' ', old.slice(0, start)), ...changes, ...rowsOf(' ', old.slice(oldEnd))])
}

/** Leaves out unchanged lines that are far from any change. */
function foldDiffContext(rows: readonly DiffRow[], lines = context): (DiffRow | DiffGap)[] {
  if (rows.length <= foldedFrom) return [...rows]
  const near = new Uint8Array(rows.length)
  rows.forEach(({ sign }, row) => {
    if (sign !== ' ') near.fill(1, Math.max(0, row - lines), row + lines + 1)
  })
  const folded: (DiffRow | DiffGap)[] = []
  rows.forEach((row, index) => {
    if (near[index]) folded.push(row)
    else if (folded.at(-1) !== 'gap') folded.push('gap')
  })
  return folded
}
