import type { ChatItem, OperationsItem } from './grouping.ts'

type Item = ChatItem | OperationsItem

export interface Stretch {
  key: number
  items: Item[]
}

/** Few enough to be laid out again with each word that comes in. */
const messagesPerStretch = 16

const stretchOf = (item: Item): number | undefined => {
  if (item.kind === 'operations') return item.items.map(stretchOf).find((stretch) => stretch !== undefined)
  // A reply stays where it was written, before it had a place of its own.
  if (item.kind !== 'message' || item.message.role === 'assistant') return undefined
  return item.mi === undefined ? undefined : Math.floor(item.mi / messagesPerStretch)
}

/**
 * Cuts the list by the messages' places in the transcript. Only the last stretch changes while the assistant writes, so the
 * browser needn't lay out the others again.
 */
export function inStretches(items: readonly Item[]): Stretch[] {
  const stretches: Stretch[] = []
  for (const item of items) {
    const last = stretches.at(-1)
    const key = Math.max(stretchOf(item) ?? 0, last?.key ?? 0)
    if (last?.key === key) last.items.push(item)
    else stretches.push({ key, items: [item] })
  }
  return stretches
}
