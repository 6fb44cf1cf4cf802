export interface DiffRow {
  sign: ' ' | '-' | '+'
  text: string
}

/** Lines that stayed the same and aren't shown. */
type DiffGap = 'gap'

const context = 3
/** So many pairs of lines are compared; larger changes are shown as one block. */
const mostPairs = 40_000
const foldedFrom = 12

const rowsOf = (sign: DiffRow['sign'], lines: readonly string[]): DiffRow[] =>
  lines.map((text) => ({ sign, text }))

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

/** Keeps as many lines as possible; where that leaves a choice, what was removed comes first. */
export function lcsLineDiff(old: readonly string[], fresh: readonly string[]): DiffRow[] {
  const width = fresh.length + 1
  const common = new Uint16Array((old.length + 1) * width)
  const at = (i: number, j: number) => common[i * width + j]!
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = fresh.length - 1; j >= 0; j--) {
      common[i * width + j] =
        old[i] === fresh[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1))
    }
  }
  const rows: DiffRow[] = []
  let i = 0
  let j = 0
  while (i < old.length && j < fresh.length) {
    if (old[i] === fresh[j]) {
      rows.push({ sign: ' ', text: old[i++]! })
      j++
    } else if (at(i + 1, j) >= at(i, j + 1)) rows.push({ sign: '-', text: old[i++]! })
    else rows.push({ sign: '+', text: fresh[j++]! })
  }
  return [...rows, ...rowsOf('-', old.slice(i)), ...rowsOf('+', fresh.slice(j))]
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
