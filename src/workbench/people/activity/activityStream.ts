/*
 * Turns the flat entries of a stream into the items to be shown, then finds those that belong to
 * the latest instruction. The fold comes first, since currentTurn works on its result; neither
 * changes the list it is given.
 */
import type { ActivityStreamEntry } from '../../records/activity.ts'

type Entry<Kind extends ActivityStreamEntry['kind']> = Extract<ActivityStreamEntry, { kind: Kind }>

export interface StreamMessage {
  kind: 'message'
  thinking?: { text: string; live: boolean }
  text?: string
  /**
   * True if the thought or the words are live.
   */
  live: boolean
  at?: number
}

/** What a colleague's session shows: an instruction, a tool, or a thought with the words that came of it. */
export type ActivityStreamItem = Entry<'context'> | Entry<'tool'> | StreamMessage

export function foldActivityStream(stream: readonly ActivityStreamEntry[]): ActivityStreamItem[] {
  const items: ActivityStreamItem[] = []
  for (const entry of stream) {
    if (entry.kind === 'context' || entry.kind === 'tool') {
      items.push(entry)
      continue
    }
    const { live, text } = entry
    if (entry.kind === 'thinking') {
      items.push({ kind: 'message', thinking: { text, live }, live })
      continue
    }
    const at = entry.at ? { at: entry.at } : {}
    const last = items.at(-1)
    // Tested against undefined, so even empty words close a thought, and the next text starts a
    // new message.
    const isThought = last?.kind === 'message' && last.thinking !== undefined && last.text === undefined
    if (isThought) items[items.length - 1] = { ...last, text, live: last.live || live, ...at }
    else items.push({ kind: 'message', text, live, ...at })
  }
  return items
}

/** The last instruction, and what came after it. */
export function currentTurn(items: readonly ActivityStreamItem[]) {
  const start = items.findLastIndex(({ kind }) => kind === 'context')
  const context = items[start]
  // With no instruction the index is -1: the context stays undefined, and slicing from 0 makes the
  // whole list the turn.
  return { context: context?.kind === 'context' ? context : undefined, turn: items.slice(start + 1) }
}
