/**
 * Compares two lists of lines and gives one list of rows: kept, removed or added. A table of
 * common line counts is filled from the ends, then walked from the start to choose each row.
 */
export interface DiffRow {
  sign: ' ' | '-' | '+'
  text: string
}

export const rowsOf = (sign: DiffRow['sign'], lines: readonly string[]): DiffRow[] =>
  lines.map((text) => ({ sign, text }))

/** Keeps as many lines as possible; where that leaves a choice, what was removed comes first. */
export function lcsLineDiff(old: readonly string[], fresh: readonly string[]): DiffRow[] {
  const width = fresh.length + 1
  const common = new Uint16Array((old.length + 1) * width)
  // The last row and column stay 0: nothing is in common with an empty rest, and so the lookups at
  // i + 1 and j + 1 need no check.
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
  // At most one of these rests still has lines, as the loop runs until one side is used up.
  return [...rows, ...rowsOf('-', old.slice(i)), ...rowsOf('+', fresh.slice(j))]
}
