import type { ResultComment } from '../records/comment.ts'

export interface ThreadItem {
  comment: ResultComment
  /** What it answers, when that is loaded. */
  parent?: ResultComment
  /** How many answers lead to it from the comment that began the thread. */
  depth: number
}

/** Comments that answer each other. The newest leads, whatever the thread began with. */
export interface Thread {
  root: ResultComment
  items: readonly ThreadItem[]
  latestAt: number
  /** The first place that one of them has in the loaded list. */
  latestOrder: number
}

/**
 * The threads of a discussion, the one with the newest comment first. What is to begin a thread of its own, though it
 * answers something, comes without its `targetId`.
 */
export function buildDiscussionThreads(loaded: readonly ResultComment[]): Thread[] {
  const known = new Map(loaded.map((comment) => [comment.id, comment]))
  const places = new Map([...known.keys()].map((id, at) => [id, at]))
  const placeOf = ({ id }: ResultComment) => places.get(id)!
  const answers = new Map<string, ResultComment[]>()
  for (const comment of known.values()) {
    const { targetId } = comment
    if (!targetId || !known.has(targetId)) continue
    answers.set(targetId, [...(answers.get(targetId) ?? []), comment])
  }

  const placed = new Set<string>()
  const threads: Thread[] = []
  const begin = (root: ResultComment) => {
    if (placed.has(root.id)) return
    const items: ThreadItem[] = []
    const waiting = [{ comment: root, depth: 0 }]
    for (let next = waiting.pop(); next; next = waiting.pop()) {
      const { comment, depth } = next
      if (placed.has(comment.id)) continue
      placed.add(comment.id)
      const parent = known.get(comment.targetId ?? '')
      items.push({ comment, depth, ...(parent && { parent }) })
      for (const answer of answers.get(comment.id) ?? []) waiting.push({ comment: answer, depth: depth + 1 })
    }
    items.sort(
      (a, b) =>
        b.comment.createdAt - a.comment.createdAt ||
        b.depth - a.depth ||
        placeOf(a.comment) - placeOf(b.comment),
    )
    const latestOrder = items.reduce((first, { comment }) => Math.min(first, placeOf(comment)), Infinity)
    threads.push({ root, items, latestAt: items[0]!.comment.createdAt, latestOrder })
  }

  for (const comment of known.values()) if (!known.has(comment.targetId ?? '')) begin(comment)
  // Comments that answer each other in a circle begin nowhere.
  for (const comment of known.values()) begin(comment)
  return threads.sort((a, b) => b.latestAt - a.latestAt || a.latestOrder - b.latestOrder)
}
