interface AttentionState {
  id: string
  sessionId?: string
  runId: string
  world: string
  kind: string
  revision: number
  state: string
}

/** Whether the next copy of a request for the user replaces the current one; a settled one stays settled. */
export const isNewerAttentionItem = (current: AttentionState, next: AttentionState): boolean =>
  (['id', 'sessionId', 'runId', 'world', 'kind'] as const).every((key) => current[key] === next[key]) &&
  next.revision > current.revision &&
  (current.state === 'pending' || next.state !== 'pending')
