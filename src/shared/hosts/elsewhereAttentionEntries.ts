import { isPhoneSessionId } from './sessionIds.ts'

/** Something that an assistant asks the user. */
interface AttentionRequest {
  sessionId?: string
  state: string
  world: string
  /** "permission", or a question. */
  kind: string
  /** The name of the conversation. */
  label?: string
}

export interface AttentionEntry {
  host: string
  item: AttentionRequest
}

/** The conversations of a computer, other than the present one, whose assistants wait for the user. */
export function elsewhereAttentionEntries(
  entries: readonly AttentionEntry[],
  host: string,
  sessionId: string,
) {
  const waiting = entries.flatMap(({ host: device, item }) => {
    const { sessionId: id, state, world } = item
    const isHere = device === host && state === 'pending' && world === 'workspace'
    return isHere && id && id !== sessionId && !isPhoneSessionId(id) ? { id, item } : []
  })
  const sessions = new Map(waiting.map(({ id, item }) => [id, item]))
  return { sessions, total: waiting.length }
}
