/** What a figure usually is, on a machine that does other things as well. */
export function median(values: readonly number[]) {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[sorted.length >> 1]!
}
