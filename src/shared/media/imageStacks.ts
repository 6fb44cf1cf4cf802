const imageBatchMin = 2

interface StackItem {
  isImage: boolean
  /** Pictures that were sent together. */
  batchId?: string | undefined
  sender: string
}

/** Which pictures of a thread lie in one stack: its first index with all its indices, and what is hidden below. */
export function imageStacks(
  items: readonly StackItem[],
  { forceOpen, expanded }: { forceOpen: boolean; expanded: ReadonlySet<string> },
) {
  const heads = new Map<number, number[]>()
  const hidden = new Set<number>()
  for (let at = 0; at < items.length && !forceOpen; ) {
    const { isImage, batchId, sender } = items[at]!
    const start = at++
    if (!isImage || !batchId) continue
    const belongs = (item?: StackItem) => item?.isImage && item.batchId === batchId && item.sender === sender
    while (belongs(items[at])) at++
    if (at - start < imageBatchMin || expanded.has(batchId)) continue
    const run = Array.from({ length: at - start }, (_, offset) => start + offset)
    heads.set(start, run)
    for (const index of run.slice(1)) hidden.add(index)
  }
  return { heads, hidden }
}
