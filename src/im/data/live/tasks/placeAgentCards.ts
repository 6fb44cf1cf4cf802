import type { ImMessage } from '#shared/im/messages.ts'
import { type AgentTaskStatus, needsUserAction } from './agentTask.ts'

interface PlacedCards {
  /** By the message after which they stand. */
  bySeq: ReadonlyMap<number, readonly AgentTaskStatus[]>
  /** Their message isn't loaded yet. */
  above: readonly AgentTaskStatus[]
  /** After the last message. */
  bottom: readonly AgentTaskStatus[]
}

const noPlaces: PlacedCards = { bySeq: new Map(), above: [], bottom: [] }

type Message = Pick<ImMessage, 'agent' | 'body' | 'local' | 'seq' | 'type'>

const isCountedMessage = ({ local, type }: Message) =>
  !local && !['revoke', 'revoked', 'system'].includes(type)

/** Which names stand behind an "@": of several that fit, the longest. */
export function findMentionedNames(text: string, names: readonly string[]): ReadonlySet<string> {
  const found = new Set<string>()
  const longestFirst = names.filter(Boolean).sort((a, b) => b.length - a.length)
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', at + 1)) {
    const name = longestFirst.find((candidate) => text.startsWith(candidate, at + 1))
    if (name) found.add(name)
  }
  return found
}

/** Puts the tasks of a group among its messages, each after the one that asked for it. */
export function placeAgentCards(
  messages: readonly Message[],
  tasks: readonly AgentTaskStatus[],
): PlacedCards {
  if (tasks.length === 0) return noPlaces
  const counted = messages.filter(isCountedMessage)
  const seqs = counted.map(({ seq }) => seq).sort((a, b) => a - b)
  const [first] = seqs
  const last = seqs.at(-1)
  const mentioned = lastMentions(counted, tasks)
  const bySeq = new Map<number, AgentTaskStatus[]>()
  const above: AgentTaskStatus[] = []
  const bottom: AgentTaskStatus[] = []
  for (const task of tasks) {
    const seq = task.triggerSeq ?? mentioned.get(task.name)
    if (seq === undefined || first === undefined || last === undefined || seq > last) bottom.push(task)
    else if (seq < first) (needsUserAction(task) ? bottom : above).push(task)
    else {
      const nearest = seqs.findLast((candidate) => candidate <= seq)!
      bySeq.set(nearest, [...(bySeq.get(nearest) ?? []), task])
    }
  }
  return { bySeq, above, bottom }
}

/** Where each colleague was last asked by name; only looked for when a task doesn't say what began it. */
function lastMentions(messages: readonly Message[], tasks: readonly AgentTaskStatus[]) {
  const places = new Map<string, number>()
  if (tasks.every(({ triggerSeq }) => triggerSeq !== undefined)) return places
  const names = [...new Set(tasks.map(({ name }) => name))]
  for (const { agent, body, seq } of messages) {
    if (agent || !body.includes('@')) continue
    for (const name of findMentionedNames(body, names)) places.set(name, Math.max(seq, places.get(name) ?? 0))
  }
  return places
}
