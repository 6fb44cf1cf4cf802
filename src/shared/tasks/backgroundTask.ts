/** One agent of a team task. */
export interface TeamMember {
  label: string
  memberIndex?: number
  agentType?: string
  tokens: number
  toolCalls: number
  updatedAt: number
  startedAt?: number
  done?: boolean
  log?: unknown
}

/** A task that a computer runs beside the conversation: a command, an agent or a team of them. */
export interface BackgroundTask {
  status: 'queued' | 'running' | 'cancelling' | 'done' | 'error' | 'cancelled'
  kind?: string
  errorKind?: string
  /** The application that ran the task has exited. */
  hostExit?: boolean
  error?: unknown
  /** The error as it may be shown to people. */
  userError?: string
  userErrorTruncated?: boolean
  userErrorChars?: number
  errorFullUnavailable?: boolean
  scriptFailedCount?: number
  /** Why the computer couldn't save the record of the error. */
  storageError?: unknown
  sessionId?: string
  createdAt: number
  updatedAt: number
  finishedAt?: number
  members?: readonly TeamMember[]
  agentCount?: number
  /** The list of members was dropped. */
  archived?: boolean
  tokens?: number
  toolCalls?: number
}

export const isTaskFinished = ({ status }: Pick<BackgroundTask, 'status'>) =>
  status !== 'queued' && status !== 'running' && status !== 'cancelling'
